const { getDefaultConfig } = require('expo/metro-config');
const inParts = require('./scripts/inParts');

const config = getDefaultConfig(__dirname);
// These are written into the compiled code: what was compiled with others must not be used again.
const written = Object.entries(process.env).filter(([name]) => name.startsWith('EXPO_PUBLIC_'));
config.cacheVersion = JSON.stringify([written.sort(), require('./app.json')]);

// A module runs when it's first used, not when a file that names it does: the first screen comes sooner.
const { getTransformOptions } = config.transformer;
config.transformer.getTransformOptions = async (...asked) => {
  const options = await getTransformOptions(...asked);
  return { ...options, transform: { ...options.transform, inlineRequires: true } };
};

/**
 * The router's tab bar brings a font of 1 MB for icons that the app draws with its own, zod its error texts in fifty
 * languages, of which the app shows none, and the gestures what they were in browsers before.
 */
const isNeedless = (name, from) =>
  name === 'expo-symbols' ||
  /^\.\.?\/web_hammer\//.test(name) ||
  (/^\.\.\/locales\/index\.c?js$/.test(name) && /[\\/]zod[\\/]/.test(from));
config.resolver.resolveRequest = (context, name, platform) =>
  isNeedless(name, context.originModulePath)
    ? { type: 'empty' }
    : context.resolveRequest(context, name, platform);

config.serializer.customSerializer = inParts(config.serializer.customSerializer);

module.exports = config;
