/// A library like any other.
int answer = 42;
