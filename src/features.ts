// What each feature adds to places that aren't its own.
