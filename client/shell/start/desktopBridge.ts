/** Request of the desktop shell to show another terminal in this window. */
interface TerminalSwitchRequest {
  requestId: string;
  from: { label: string };
  to: { label: string };
  message?: string;
}

/** State of the shell, and its changes. */
export interface ObservableState<State> {
  getState?(): Promise<State>;
  /** Returns a function that ends the subscription. */
  onStateChange?(listener: (state: State) => void): () => void;
}

export interface WindowControls extends ObservableState<{ isMaximized: boolean }> {
  minimize?(): void;
  toggleMaximize?(): void;
  close?(): void;
}

export interface WindowHistory extends ObservableState<{ canGoBack: boolean; canGoForward: boolean }> {
  back?(): Promise<unknown>;
  forward?(): Promise<unknown>;
  reload?(): void;
}

/** Database settings of the server on this machine. */
export interface ServerDatabaseConfig {
  mode: 'sqlite' | 'mysql';
  host: string;
  port: number;
  database: string;
  username: string;
  password: string;
  hasPassword?: boolean;
}

export interface UpdateProgress {
  /** Such as "downloading", "downloaded" or "installing". */
  state: string;
  /** In per cent. */
  progress: number;
  downloadedBytes: number;
  totalBytes: number;
  message: string;
}

export interface ServerDatabaseBridge {
  get(): Promise<ServerDatabaseConfig | undefined>;
  /** Returns the stored settings. */
  save(config: ServerDatabaseConfig): Promise<ServerDatabaseConfig>;
  /** True if the server responds again. */
  restart(): Promise<boolean>;
}

/** Functions that the desktop shell offers to the page. Every group and member may be missing. */
interface DesktopBridge {
  update?: {
    downloadAndInstall(update: { downloadUrl: string; version: string }): Promise<unknown>;
    /** Returns a function that ends the subscription. */
    onProgress?(listener: (progress: UpdateProgress) => void): () => void;
  };
  windowControls?: WindowControls;
  navigation?: WindowHistory;
  pos?: {
    /** Returns a function that ends the subscription. */
    onTerminalSwitch?(listener: (event: { message: string }) => void): () => void;
    /** The shell switches the terminal only if it is allowed; otherwise it shows the blockers. */
    onTerminalSwitchRequest?(listener: (request: TerminalSwitchRequest) => void): () => void;
    resolveTerminalSwitchRequest?(requestId: string, isAllowed: boolean, blockers?: string[]): void;
  };
  serverDatabase?: ServerDatabaseBridge;
}

declare global {
  interface Window {
    lumidoraDesktop?: DesktopBridge;
  }
}

/** The functions of the desktop shell; undefined in a browser or on a phone. */
export const getDesktopBridge = () => globalThis.window?.lumidoraDesktop;

const SHELL_TIMEOUT_MS = 10_000;

/** Rejects with the message if the shell does not respond in time. */
export const withTimeout = <Value>(
  answer: Promise<Value>,
  message = '',
  timeout = SHELL_TIMEOUT_MS,
): Promise<Value> =>
  Promise.race([
    answer,
    new Promise<never>((_, fail) => setTimeout(() => fail(new Error(message)), timeout)),
  ]);
