/**
 * The oldest supported version of each browser, for the build, the page and the tests. README.md names them, too. Edge
 * counts as Chrome, and every browser on an iPhone as Safari.
 */
export const OLDEST_BROWSERS = { chrome: 109, safari: 16.4, firefox: 115 };
