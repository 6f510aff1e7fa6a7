/** The desktop shell asks whether this window may show another terminal. */
interface TerminalSwitchRequest {
  requestId: string;
  from: { label: string };
  to: { label: string };
  message?: string;
}

/** What the shell tells of itself, now and after each change. */
export interface Watched<State> {
  getState?(): Promise<State>;
  /** Gives the function that ends the subscription. */
  onStateChange?(listener: (state: State) => void): () => void;
}

export interface WindowControls extends Watched<{ isMaximized: boolean }> {
  minimize?(): void;
  toggleMaximize?(): void;
  close?(): void;
}

export interface WindowHistory extends Watched<{ canGoBack: boolean; canGoForward: boolean }> {
  back?(): Promise<unknown>;
  forward?(): Promise<unknown>;
  reload?(): void;
}

/** Where the machine's own server keeps its records. */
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
  /** In per cent. */
  progress: number;
  downloadedBytes: number;
  totalBytes: number;
  message: string;
}

export interface ServerDatabaseBridge {
  get(): Promise<ServerDatabaseConfig | undefined>;
  /** Gives what is stored then. */
  save(config: ServerDatabaseConfig): Promise<ServerDatabaseConfig>;
  /** Whether the server answers again. */
  restart(): Promise<boolean>;
}

/** What the desktop shell offers to the page. Every group and member may be missing. */
interface DesktopBridge {
  update?: {
    downloadAndInstall(update: { downloadUrl: string; version: string }): Promise<unknown>;
    /** Gives the function that ends the subscription. */
    onProgress?(listener: (progress: UpdateProgress) => void): () => void;
  };
  windowControls?: WindowControls;
  navigation?: WindowHistory;
  pos?: {
    /** Gives the function that ends the subscription. */
    onTerminalSwitch?(listener: (event: { message: string }) => void): () => void;
    /** The shell changes the terminal only after a yes; a no says what stands in the way. */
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

export const desktop = () => globalThis.window?.lumidoraDesktop;

/** How long the shell may take to answer. */
const PATIENCE = 10_000;

/** The shell's answer, or a failure with the message when none comes. */
export const inTime = <Value>(answer: Promise<Value>, message = '', patience = PATIENCE): Promise<Value> =>
  Promise.race([
    answer,
    new Promise<never>((_, fail) => setTimeout(() => fail(new Error(message)), patience)),
  ]);
