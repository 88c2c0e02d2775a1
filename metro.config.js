const { getDefaultConfig } = require("expo/metro-config");

const config = getDefaultConfig(__dirname);

// Metro bundles whatever is imported, used or not.
config.resolver.resolveRequest = (context, name, platform) => {
  // The Markdown math syntax brings an HTML renderer along. Ours is MathJax.
  if (name === "katex") return { type: "empty" };
  // MathJax imports its default font even when it is given another.
  const target = name.replace(/^#default-font\//, "@mathjax/mathjax-tex-font/js/");
  return context.resolveRequest(context, target, platform);
};

module.exports = config;
