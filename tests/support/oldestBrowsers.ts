import { features } from 'web-features';
import { OLDEST_BROWSERS } from '../../client/app/polyfills/oldestBrowsers.ts';

/** First version of each browser that supports a feature. */
type Support = Partial<Record<string, string>>;

/** True if the oldest supported version of each browser has the feature, on computers or on phones. */
const isSupported = (support: Support) =>
  Object.entries(OLDEST_BROWSERS).every(([browser, oldest]) =>
    [browser, `${browser}_android`, `${browser}_ios`].some(name => parseFloat(support[name] ?? '') <= oldest),
  );

/** Features that an oldest supported browser lacks, as in "css.selectors.has" and "api.URL.canParse_static". */
export const unsupportedFeatures = Object.values(features)
  .flatMap(({ status }) => Object.entries<{ support: Support }>(status?.by_compat_key ?? {}))
  .flatMap(([name, { support }]) => (isSupported(support) ? [] : name));

// The first two are only partly missing, in parts that the client does not use. Playwright itself needs the third.
const NOT_REMOVED = [
  'api.AbortSignal.timeout_static',
  'api.CustomElementRegistry.get',
  'api.Element.checkVisibility',
];

const names = new Set(unsupportedFeatures);

/**
 * Missing JavaScript features as paths from `window`, as in "URL.canParse_static" and "Element.moveBefore". Members of
 * a missing object are left out, because they are removed with it.
 */
export const unsupportedInScripts = unsupportedFeatures
  .filter(name => /^(api|javascript\.builtins)\./.test(name) && !NOT_REMOVED.includes(name))
  .filter(name => !names.has(name.replace(/\.\w+$/, '')))
  .map(name => name.replace(/^(api|javascript\.builtins)\.(Window\.)?/, ''));

/** Removes features from the page, to simulate the oldest supported browsers. Runs in the page before its scripts. */
export function removeFeatures(names: string[]) {
  for (const name of names) {
    const path = name.replace('_static', '').split('.');
    const last = path.pop() as string;
    // biome-ignore lint/suspicious/noExplicitAny: anything that a page has
    const owner = path.reduce<any>((place, part) => place?.[part], window);
    const holders = name.endsWith('_static') ? [owner] : [owner, owner?.prototype];
    for (const holder of holders) if (Object(holder) === holder) Reflect.deleteProperty(holder, last);
  }
}
