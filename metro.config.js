const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);
// The flag is written into the compiled code: what was compiled without it must not be used again.
if (process.env.EXPO_PUBLIC_GALLERY) config.cacheVersion = 'gallery';
module.exports = config;
