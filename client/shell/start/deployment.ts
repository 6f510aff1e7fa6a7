/** The settings that tell the builds of the client apart; vite.config.ts holds their values. */
export const deployment: {
  /** "web" on a web host, empty on a phone. */
  mode: string;
  /** The server to ask; empty means the one that served the page. */
  serverAddress: string;
  /** Where to ask for the newest version before the own server; may be empty. */
  versionEndpoint: string;
} = {
  mode: import.meta.env.DEPLOYMENT_MODE,
  serverAddress: import.meta.env.SERVER_ADDRESS,
  versionEndpoint: import.meta.env.VERSION_ENDPOINT,
};
