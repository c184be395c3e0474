// Runs while the browser still compiles the rest of the app: the stores are read by the time that it is there.
import '../kv';
import '../secure';
