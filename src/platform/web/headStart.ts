// Runs while the browser still compiles the rest of the app: the stores are read by the time that it is there.
import '../kv';
import '../secure';

// The first comparison loads the alphabet's order, which the router wants before its first page.
'a'.localeCompare('b');
