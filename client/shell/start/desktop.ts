/** What the desktop shell offers to the page. Every group may be missing. */
export interface DesktopBridge {
  update?: {
    downloadAndInstall(update: { downloadUrl: string; version: string }): Promise<unknown>;
  };
  pos?: {
    /** Gives the function that ends the subscription. */
    onTerminalSwitch?(listener: (event: { message: string }) => void): () => void;
  };
}

declare global {
  interface Window {
    lumidoraDesktop?: DesktopBridge;
  }
}

export const desktop = () => window.lumidoraDesktop;
