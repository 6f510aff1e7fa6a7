/**
 * Stands in for `:has()`. Each stylesheet is added once more with a mark in place of every `:has()`, and whatever
 * has what is sought carries that mark.
 */
const marks = new Map<string, string>();

const HAS = /:has\(((?:[^()]|\([^()]*\))*)\)/g;

/** The rules stay as specific as they were: `:is(*, …)` means everything, and counts like what is sought. */
const withMarks = (stylesheet: string) =>
  stylesheet.replace(HAS, (_whole, sought: string) => {
    if (!marks.has(sought)) marks.set(sought, `has-${marks.size}`);
    return `:where([${marks.get(sought)}]):is(*,${sought.replace(/^[>+]/, '')})`;
  });

async function copyStylesheets() {
  const links = document.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"]:not([has-copy])');
  for (const link of links) {
    link.setAttribute('has-copy', '');
    const copy = document.createElement('style');
    copy.textContent = withMarks(await (await fetch(link.href)).text());
    link.after(copy);
  }
}

function setMarks() {
  for (const [sought, mark] of marks) {
    const holders = holdersOf(sought);
    for (const element of document.querySelectorAll(`[${mark}]`)) {
      if (!holders.delete(element)) element.removeAttribute(mark);
    }
    for (const element of holders) element.setAttribute(mark, '');
  }
}

/** All elements around what is sought. A sign before it means the nearest one, or the one before it. */
function holdersOf(sought: string): Set<Element> {
  const holders = new Set<Element>();
  const [, sign, selector = ''] = /^([>+]?)(.*)$/s.exec(sought) ?? [];
  for (const element of document.querySelectorAll(selector)) {
    let holder = sign === '+' ? element.previousElementSibling : element.parentElement;
    while (holder && !holders.has(holder)) {
      holders.add(holder);
      holder = sign ? null : holder.parentElement;
    }
  }
  return holders;
}

async function followPage() {
  setMarks();
  await copyStylesheets();
  setMarks();
}

new MutationObserver(changes => {
  const isOwn = changes.every(({ attributeName }) => attributeName?.startsWith('has-'));
  if (!isOwn) followPage().catch(console.error);
}).observe(document, { subtree: true, childList: true, attributes: true });
// Neither a choice nor the focus is written in the page.
for (const event of ['change', 'focusin', 'focusout']) {
  document.addEventListener(event, () => requestAnimationFrame(setMarks));
}
await followPage().catch(console.error);
