/**
 * The oldest browsers in which the client works. The build, the page and the tests read them here, and README.md
 * names them, too. Edge counts as Chrome, and every browser of an iPhone as its Safari.
 */
export const OLDEST_BROWSERS = { chrome: 109, safari: 16.4, firefox: 115 };
