/** The desktop shell asks whether this window may show another terminal. */
interface TerminalSwitchRequest {
  requestId: string;
  from: { label: string };
  to: { label: string };
  message?: string;
}

/** What the desktop shell offers to the page. Every group may be missing. */
interface DesktopBridge {
  update?: {
    downloadAndInstall(update: { downloadUrl: string; version: string }): Promise<unknown>;
  };
  pos?: {
    /** Gives the function that ends the subscription. */
    onTerminalSwitch?(listener: (event: { message: string }) => void): () => void;
    /** The shell changes the terminal only after a yes; a no says what stands in the way. */
    onTerminalSwitchRequest?(listener: (request: TerminalSwitchRequest) => void): () => void;
    resolveTerminalSwitchRequest?(requestId: string, isAllowed: boolean, blockers?: string[]): void;
  };
}

declare global {
  interface Window {
    lumidoraDesktop?: DesktopBridge;
  }
}

export const desktop = () => window.lumidoraDesktop;
