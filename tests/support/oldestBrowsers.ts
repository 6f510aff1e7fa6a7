import { features } from 'web-features';
import { OLDEST_BROWSERS } from '../../client/app/polyfills/oldestBrowsers.ts';

/** Since which version of each browser something is there. */
type Support = Partial<Record<string, string>>;

/** Whether each of the oldest browsers knows it, be it on a computer or on a phone. */
const isKnown = (support: Support) =>
  Object.entries(OLDEST_BROWSERS).every(([browser, oldest]) =>
    [browser, `${browser}_android`, `${browser}_ios`].some(name => parseFloat(support[name] ?? '') <= oldest),
  );

/** What one of the oldest browsers lacks, as in "css.selectors.has" and "api.URL.canParse_static". */
export const lacking = Object.values(features)
  .flatMap(({ status }) => Object.entries<{ support: Support }>(status?.by_compat_key ?? {}))
  .flatMap(([name, { support }]) => (isKnown(support) ? [] : name));

// Two lack only a part that nobody needs here, and Playwright looks for what is visible with the third.
const KEPT = [
  'api.AbortSignal.timeout_static',
  'api.CustomElementRegistry.get',
  'api.Element.checkVisibility',
];

const names = new Set(lacking);

/** Where a page has what scripts lack: "URL.canParse_static", "Element.moveBefore". Whatever goes takes its parts along. */
export const lackingInScripts = lacking
  .filter(name => /^(api|javascript\.builtins)\./.test(name) && !KEPT.includes(name))
  .filter(name => !names.has(name.replace(/\.\w+$/, '')))
  .map(name => name.replace(/^(api|javascript\.builtins)\.(Window\.)?/, ''));

/** Runs in the page before anything else. */
export function takeAway(names: string[]) {
  for (const name of names) {
    const path = name.replace('_static', '').split('.');
    const last = path.pop() as string;
    // biome-ignore lint/suspicious/noExplicitAny: anything that a page has
    const owner = path.reduce<any>((place, part) => place?.[part], window);
    const holders = name.endsWith('_static') ? [owner] : [owner, owner?.prototype];
    for (const holder of holders) if (Object(holder) === holder) Reflect.deleteProperty(holder, last);
  }
}
