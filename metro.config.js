const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);
// These are written into the compiled code: what was compiled with others must not be used again.
config.cacheVersion = JSON.stringify([process.env.EXPO_PUBLIC_GALLERY, require('./app.json')]);
module.exports = config;
