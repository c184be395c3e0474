const { join } = require('node:path');
const { getDefaultConfig } = require('expo/metro-config');
const app = require('../../metro.config');

// As the app is built, so that the two can be compared.
const config = getDefaultConfig(__dirname);
// The way to the routes is written into the compiled code.
config.cacheVersion = __dirname;
config.watchFolders = [join(__dirname, '../../node_modules')];
config.transformer.getTransformOptions = app.transformer.getTransformOptions;
config.resolver.resolveRequest = app.resolver.resolveRequest;

module.exports = config;
