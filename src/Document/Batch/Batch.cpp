#include "Document/Batch/Batch.h"
#include "Document/Batch/EntireDocumentData.h"
#include "Document/NotBuiltYet.h"
#include "Document/Pages/BatchPages.h"

namespace Kavari {

struct CBatch::CParts {};

CBatch::CBatch() {
    NotBuiltYet();
}

CBatch::~CBatch() {
    NotBuiltYet();
}

void CBatch::Create(VObj::CUnicodeStringView folder) {
    NotBuiltYet();
}

void CBatch::Open(VObj::CUnicodeStringView folder) {
    NotBuiltYet();
}

void CBatch::Close() {
    NotBuiltYet();
}

void CBatch::Delete() {
    NotBuiltYet();
}

bool CBatch::Synchronize() {
    NotBuiltYet();
}

void CBatch::SaveOptions() {
    NotBuiltYet();
}

VObj::CUnicodeString CBatch::GetTempFolder() {
    NotBuiltYet();
}

void CBatch::SetSettings(const CDocumentSettings& settings) {
    NotBuiltYet();
}

void CBatch::SetSettingsFlags(VObj::CEnumSet<TDocumentSettingsFlag> flags) {
    NotBuiltYet();
}

void CBatch::SetFlushingPolicy(TFlushingPolicy policy) {
    NotBuiltYet();
}

IDocumentPages& CBatch::GetPages() {
    NotBuiltYet();
}

IDocumentOptions& CBatch::GetOptions() {
    NotBuiltYet();
}

IEntireDocumentData& CBatch::GetEntireDocumentData() {
    NotBuiltYet();
}

IPropertySet& CBatch::GetUserProperties() {
    NotBuiltYet();
}

VObj::CArray<VObj::CUnicodeString> CBatch::GetPdfFontNames() const {
    NotBuiltYet();
}

void CBatch::CopyReferencedSourceImages() {
    NotBuiltYet();
}

bool CBatch::IsDocumentSynthesisCurrent() {
    NotBuiltYet();
}

void CBatch::Lock() {
    NotBuiltYet();
}

void CBatch::Unlock() {
    NotBuiltYet();
}

CBatchPages& CBatch::Pages() const {
    NotBuiltYet();
}

CEntireDocumentData& CBatch::EntireDocumentData() const {
    NotBuiltYet();
}

const IDocumentDebugOptions& CBatch::GetDocumentDebugOptions() const {
    NotBuiltYet();
}

const CBatchLocks& CBatch::GetLocks() const {
    NotBuiltYet();
}

const CBatchSourceImagesCollection& CBatch::GetSourceImages() const {
    NotBuiltYet();
}

CBatchLocks& CBatch::ChangeLocks() {
    NotBuiltYet();
}

CBatchSourceImagesCollection& CBatch::ChangeSourceImages() {
    NotBuiltYet();
}

void CBatch::CleanUpLater(std::function<void()> cleanUp) {
    NotBuiltYet();
}

void CBatch::AcquireFolderExclusive() {
    NotBuiltYet();
}

bool CBatch::TryAcquireFolderExclusive() {
    NotBuiltYet();
}

void CBatch::ReleaseFolderExclusive() {
    NotBuiltYet();
}

void CBatch::RunSynchronizer() {
    NotBuiltYet();
}

void CBatch::OnBeforeChange(VObj::IObject& source) {
    NotBuiltYet();
}

void CBatch::OnAfterChange(VObj::IObject& source) {
    NotBuiltYet();
}

void CBatch::OnSourceDestroyed(VObj::IObject& source, int32_t index) {
    NotBuiltYet();
}

}  // namespace Kavari
