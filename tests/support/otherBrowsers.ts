import { spawn } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { onTestFinished, vi } from 'vitest';
import { freePort } from './freePort.ts';
import { findProgram } from './programs.ts';

/** A window of a regular browser release. Playwright can control only its own builds of Firefox and WebKit. */
interface BrowserWindow {
  /** Evaluates a JavaScript expression in the page. */
  evaluate<Result>(expression: string): Promise<Result>;
  /** Performs input actions, in the format of WebDriver. */
  act(devices: { type: 'pointer' | 'key'; id: string; actions: Gesture[] }[]): Promise<unknown>;
}

type Gesture =
  | { type: 'pointerMove'; x: number; y: number }
  | { type: 'pointerDown' | 'pointerUp'; button: 0 }
  | { type: 'keyDown' | 'keyUp'; value: string };

// biome-ignore lint/suspicious/noExplicitAny: each command has its own response
type Answer = any;

/** Controls Firefox by WebDriver BiDi, without a separate driver. */
async function openFirefox(): Promise<BrowserWindow> {
  const profile = mkdtempSync(join(tmpdir(), 'firefox-'));
  const options = ['--headless', '--profile', profile, '--remote-debugging-port', '0'];
  const [, address] = await waitForOutput(startProgram('firefox', options).stderr, /BiDi listening on (\S+)/);
  const socket = new WebSocket(`${address}/session`);
  await new Promise(resolve => socket.addEventListener('open', resolve));
  const answers = new Map<number, (answer: Answer) => void>();
  socket.addEventListener('message', ({ data }) => {
    const answer = JSON.parse(data);
    answers.get(answer.id)?.(answer);
  });
  const ask = async (method: string, params: object) => {
    const id = answers.size;
    const answer = new Promise<Answer>(resolve => answers.set(id, resolve));
    socket.send(JSON.stringify({ id, method, params }));
    const { result, message } = await answer;
    if (!result) throw new Error(message);
    return result;
  };
  await ask('session.new', { capabilities: {} });
  const { contexts } = await ask('browsingContext.getTree', {});
  const { context } = contexts[0];
  return {
    async evaluate(expression) {
      const { result } = await ask('script.evaluate', {
        expression: `JSON.stringify(${expression})`,
        target: { context },
        awaitPromise: false,
      });
      return result?.value && JSON.parse(result.value);
    },
    act: actions => ask('input.performActions', { context, actions }),
  };
}

/** Controls WebKit by its WebDriver server, on a virtual display. */
async function openWebKit(): Promise<BrowserWindow> {
  const screen = startProgram('screen', [
    '-displayfd',
    '1',
    '-nolisten',
    'tcp',
    '-screen',
    '0',
    '1280x1024x24',
  ]);
  const [display] = await waitForOutput(screen.stdout, /\d+\n/);
  const port = await freePort();
  startProgram('webkit', [`--port=${port}`], { DISPLAY: `:${display?.trim()}` });
  const ask = async (path: string, body: object) => {
    const address = `http://127.0.0.1:${port}/session${path}`;
    const response = await fetch(address, { method: 'POST', body: JSON.stringify(body) });
    const { value } = await response.json();
    if (!response.ok) throw new Error(value.message);
    return value;
  };
  const { sessionId } = await vi.waitFor(() => ask('', { capabilities: {} }), WAIT_OPTIONS);
  return {
    evaluate: expression => ask(`/${sessionId}/execute/sync`, { script: `return ${expression}`, args: [] }),
    act: actions => ask(`/${sessionId}/actions`, { actions }),
  };
}

/** Chromium, the browser of all other tests, for tests that run in every browser. */
async function openChromium(): Promise<BrowserWindow> {
  const { openBrowser } = await import('./browser.ts');
  const page = await (await openBrowser()).newPage();
  const carryOut = (gesture: Gesture) => {
    if (gesture.type === 'pointerMove') return page.mouse.move(gesture.x, gesture.y);
    if ('button' in gesture) return gesture.type === 'pointerDown' ? page.mouse.down() : page.mouse.up();
    return gesture.type === 'keyDown' ? page.keyboard.down(gesture.value) : page.keyboard.up(gesture.value);
  };
  return {
    evaluate: expression => page.evaluate(expression),
    async act(devices) {
      for (const gesture of devices.flatMap(({ actions }) => actions)) await carryOut(gesture);
    },
  };
}

const BROWSERS = { firefox: openFirefox, webkit: openWebKit, chromium: openChromium };

const WAIT_OPTIONS = { timeout: 60_000 };

/** Code of the key in WebDriver. */
const ENTER = '\uE007';

function startProgram(program: Parameters<typeof findProgram>[0], options: string[], environment = {}) {
  const { PATH, TMPDIR } = process.env;
  // The browser's profile is deleted with the test folder. The window has the size of a tablet.
  const size = { MOZ_HEADLESS_WIDTH: '1024', MOZ_HEADLESS_HEIGHT: '768' };
  const env = { PATH, TMPDIR, HOME: TMPDIR, ...size, ...environment };
  const started = spawn(String(findProgram(program)), options, { env });
  onTestFinished(() => void started.kill('SIGKILL'));
  return started;
}

/** Waits until the output of a program matches. */
const waitForOutput = (output: Readable, expected: RegExp) =>
  new Promise<RegExpExecArray>((resolve, reject) => {
    let text = '';
    output.on('data', part => {
      text += part;
      const found = expected.exec(text);
      if (found) resolve(found);
    });
    output.on('end', () => reject(new Error(`The program has ended: ${text}`)));
  });

// The functions from here to `typeText` run in the page: they must not refer to anything outside of themselves.

/** The first visible control whose name begins with these words, in the top dialog or else on the page. */
function findControl(words: string) {
  const layer = [...document.querySelectorAll('.dialog')].at(-1) ?? document;
  const nameOf = (control: HTMLInputElement) =>
    control.getAttribute('aria-label') ?? control.labels?.[0]?.textContent ?? control.textContent;
  const found = [...layer.querySelectorAll<HTMLInputElement>('a, :is(button, input, select):enabled')].find(
    each => each.checkVisibility() && nameOf(each).replace(/\s+/g, ' ').trim().startsWith(words),
  );
  // Radio buttons and checkboxes are covered by their labels.
  return found?.matches('[type=radio], [type=checkbox]') ? found.labels?.[0] : found;
}

/** All visible number fields that can be changed. */
function findNumbers() {
  const layer = [...document.querySelectorAll('.dialog')].at(-1) ?? document;
  const fields = layer.querySelectorAll<HTMLInputElement>(':is(.number, .stepper) input:enabled');
  return [...fields].filter(each => each.checkVisibility());
}

/** Chooses the first option that begins with this text. False if there is none. */
function choose(list: HTMLElement | undefined, text: string) {
  const option = [...(list as HTMLSelectElement).options].find(each => each.text.startsWith(text));
  Object.assign(list ?? {}, { value: option?.value });
  return option !== undefined && list?.dispatchEvent(new Event('change', { bubbles: true }));
}

/**
 * The middle of the control as JSON, or null if something covers it. Scrolls only if needed: scrolling each time would
 * keep the page moving.
 */
function findPressPoint(control?: HTMLElement) {
  for (const isHidden of [false, true]) {
    if (isHidden) control?.scrollIntoView({ block: 'center' });
    const { x = 0, y = 0, width = 0, height = 0 } = control?.getBoundingClientRect() ?? {};
    const place = { x: Math.round(x + width / 2), y: Math.round(y + height / 2) };
    if (control?.contains(document.elementFromPoint(place.x, place.y))) return JSON.stringify(place);
  }
  return null;
}

/**
 * Cancels the next press if it hits another element, because the page moved in the last moment. Sets `window.isMissed`,
 * after which the press is repeated.
 */
function cancelMissedPress(control?: HTMLElement) {
  const steps = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'];
  const checkTarget = (event: Event) => {
    const isMissed = !control?.contains(event.target as Node);
    Object.assign(window, { isMissed });
    if (isMissed) event.preventDefault();
    if (isMissed) event.stopImmediatePropagation();
    if (event.type === 'click') for (const step of steps) window.removeEventListener(step, checkTarget, true);
  };
  for (const step of steps) window.addEventListener(step, checkTarget, true);
}

/** Replaces the text of a field. False if the field does not have the focus yet. */
function typeText(field: HTMLElement | undefined, text: string) {
  if (!field || field !== document.activeElement) return false;
  document.execCommand('selectAll');
  return document.execCommand('insertText', false, text);
}

/** A user of the browser that `TEST_BROWSER` names. Finds controls by the beginning of their names. */
export async function aBrowserUser() {
  const { evaluate, act } =
    await BROWSERS[(process.env.TEST_BROWSER ?? 'chromium') as keyof typeof BROWSERS]();

  /** Waits until an expression is truthy in the page. Retries errors: a page that is loading cannot evaluate it. */
  const wait = <Result>(expression: string, what: string) =>
    vi.waitFor(async () => {
      const result = await evaluate<Result>(expression);
      if (result) return result;
      throw new Error(`${what}: ${await evaluate('document.body.innerText')}`);
    }, WAIT_OPTIONS);

  const control = (name: string) => `(${findControl})(${JSON.stringify(name)})`;

  const press = async (name: string, target = control(name)): Promise<void> => {
    const look = () => wait<string>(`(${findPressPoint})(${target})`, `Cannot press "${name}"`);
    let place = await look();
    // Waits until the control no longer moves.
    for (let before = ''; place !== before; place = await look()) before = place;
    const steps = [
      { type: 'pointerMove', ...JSON.parse(place) },
      { type: 'pointerDown', button: 0 },
      { type: 'pointerUp', button: 0 },
    ] as const;
    await evaluate(`(${cancelMissedPress})(${target})`);
    await act([{ type: 'pointer', id: 'hand', actions: [...steps] }]);
    // If the press has opened another page, the evaluation fails: then it did not miss.
    if (!(await evaluate('window.isMissed').catch(() => false))) return;
    // A field that was hit before the page moved has the focus, and would take the next press as its second one.
    await evaluate('document.activeElement.blur()');
    await press(name, target);
  };

  const pressKeys = (keys: string[]) => {
    const actions = keys.flatMap(value => [
      { type: 'keyDown', value } as const,
      { type: 'keyUp', value } as const,
    ]);
    return act([{ type: 'key', id: 'keys', actions }]);
  };

  return {
    press,
    /** Waits for a text. A page that Back restores is hidden until it has loaded again, but has all of its text. */
    see: (text: string) =>
      wait(
        `!document.documentElement.hidden && document.body.innerText.replace(/\\s+/g, ' ').includes(${JSON.stringify(text)})`,
        `No "${text}"`,
      ),
    async type(field: string, text: string) {
      await press(field);
      const words = JSON.stringify(text);
      await wait(`(${typeText})(${control(field)}, ${words})`, `Cannot type into "${field}"`);
    },
    /** Types into the field that has the focus, and presses Enter. */
    async typeAndEnter(text: string) {
      await wait(`document.activeElement.matches('input:enabled')`, 'No field has the focus');
      await pressKeys([...text, ENTER]);
    },
    choose: (list: string, option: string) =>
      wait(`(${choose})(${control(list)}, ${JSON.stringify(option)})`, `No "${option}" in "${list}"`),
    async open(address: string) {
      const place = JSON.stringify(address);
      // The address may be the present one. The marker on `window` is gone once the page has loaded again.
      await evaluate(`void (window.isLeft = location.href = ${place})`);
      await wait(`!window.isLeft && location.href === ${place}`, `No way to ${address}`);
    },
    /** Number of visible number fields, for `typeNumber`. */
    countNumbers: () => evaluate<number>(`(${findNumbers})().length`),
    /** Presses into the number field with this index and types. Returns its text just before the field is left. */
    async typeNumber(place: number, text: string) {
      const field = `(${findNumbers})()[${place}]`;
      await press(`number ${place}`, field);
      await pressKeys([...text]);
      const typed = await evaluate<string>(`${field}.value`);
      await evaluate(`${field}.blur()`);
      return typed;
    },
    async goBack() {
      const here = await evaluate('location.href');
      await evaluate('history.back()');
      await wait(`location.href !== ${JSON.stringify(here)}`, 'No way back');
    },
  };
}
