/**
 * Polyfill of the CSS selector `:has()`. Adds a copy of each stylesheet with an attribute selector in place of every
 * `:has()`, and sets that attribute on the elements that match. The map holds the attribute for each argument of
 * `:has()`.
 */
const attributes = new Map<string, string>();

const HAS = /:has\(((?:[^()]|\([^()]*\))*)\)/g;

/** `:is(*, …)` matches every element, but has the specificity of the argument of `:has()`, as in the original rule. */
const replaceHas = (stylesheet: string) =>
  stylesheet.replace(HAS, (_whole, argument: string) => {
    if (!attributes.has(argument)) attributes.set(argument, `has-${attributes.size}`);
    return `:where([${attributes.get(argument)}]):is(*,${argument.replace(/^[>+]/, '')})`;
  });

async function copyStylesheets() {
  const links = document.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"]:not([has-copy])');
  for (const link of links) {
    link.setAttribute('has-copy', '');
    const copy = document.createElement('style');
    copy.textContent = replaceHas(await (await fetch(link.href)).text());
    link.after(copy);
  }
}

function updateAttributes() {
  for (const [argument, attribute] of attributes) {
    const matches = findMatches(argument);
    for (const element of document.querySelectorAll(`[${attribute}]`)) {
      if (!matches.delete(element)) element.removeAttribute(attribute);
    }
    for (const element of matches) element.setAttribute(attribute, '');
  }
}

/**
 * The elements that match `:has()`: every ancestor of a selected element, with `>` its parent, with `+` its previous
 * sibling.
 */
function findMatches(argument: string): Set<Element> {
  const matches = new Set<Element>();
  const [, combinator, selector = ''] = /^([>+]?)(.*)$/s.exec(argument) ?? [];
  for (const element of document.querySelectorAll(selector)) {
    let match = combinator === '+' ? element.previousElementSibling : element.parentElement;
    while (match && !matches.has(match)) {
      matches.add(match);
      match = combinator ? null : match.parentElement;
    }
  }
  return matches;
}

async function updatePage() {
  updateAttributes();
  await copyStylesheets();
  updateAttributes();
}

new MutationObserver(changes => {
  const isOwnChange = changes.every(({ attributeName }) => attributeName?.startsWith('has-'));
  if (!isOwnChange) updatePage().catch(console.error);
}).observe(document, { subtree: true, childList: true, attributes: true });
// `:checked` and `:focus` change without a mutation of the page.
for (const event of ['change', 'focusin', 'focusout']) {
  document.addEventListener(event, () => requestAnimationFrame(updateAttributes));
}
await updatePage().catch(console.error);
