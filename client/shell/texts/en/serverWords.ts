/** The server's own words are English. */
export const serverWords: Record<string, string> = {};
