/** Heights of the visible area in rem, below which the page has these classes. With large text it has all of them. */
const LOW_HEIGHTS = { short: 46, low: 30, lowest: 24 };

/** Event of the window after an on-screen keyboard was put away. On Android, its field keeps the focus. */
export const KEYBOARD_HIDDEN = 'keyboardhidden';
/** All keyboards are higher. The bars of the browser, and the suggestions above the keys, are lower. */
const MIN_KEYBOARD_HEIGHT = 120;

/** Sets the custom properties of `tokens.css` for the visible area. Without a keyboard, they have their defaults. */
function styleVisibleArea(top: number, height: number) {
  const { documentElement: root } = document;
  const isCovered = height < root.clientHeight;
  const properties = {
    '--visible-height': `${height}px`,
    '--visible-top': `${top}px`,
    '--visible-bottom': `calc(100% - ${top + height}px)`,
  };
  for (const [name, value] of Object.entries(properties))
    root.style.setProperty(name, isCovered ? value : null);
  const rem = Number.parseFloat(getComputedStyle(root).fontSize);
  const isTextLarge = matchMedia('(width < 20rem)').matches;
  for (const [name, limit] of Object.entries(LOW_HEIGHTS))
    root.classList.toggle(name, isTextLarge || height < limit * rem);
}

/** The last field or line of a dialog or order that is visible as a whole in an element that scrolls. */
function findLastVisibleRow(scrolled: Element, visibleBottom: number) {
  const end = Math.min(visibleBottom, scrolled.getBoundingClientRect().bottom);
  return [...scrolled.querySelectorAll(':is(.dialog, .order) :is(.field, .cart-line)')].findLast(row => {
    const { bottom } = row.getBoundingClientRect();
    return bottom > 0 && bottom <= end;
  });
}

/**
 * Follows the area of the page that an on-screen keyboard leaves visible. The keyboard of an iPhone covers the page
 * without making it smaller, and neither `100dvh` nor `position: fixed` nor media queries take it into account.
 */
export function watchVisibleArea() {
  const { visualViewport: viewport } = window;
  if (!viewport) return;
  const { documentElement: root } = document;
  let lastHeight = root.clientHeight;
  let lastWidth = root.clientWidth;
  let top = 0;
  /** Element that the user has focused, or to which the user has scrolled since. */
  let current: Element | null = null;

  const update = () => {
    const { height: zoomedHeight, scale, offsetTop } = viewport;
    // Zooming in with two fingers also makes the viewport smaller and moves it, but covers nothing.
    const height = Math.min(Math.ceil(zoomedHeight * scale), root.clientHeight);
    if (scale < 1.01) top = offsetTop;
    styleVisibleArea(top, height);
    // Turning a device also changes the height, in one step or in two, but its keyboard stays open.
    const isTurned = root.clientWidth !== lastWidth;
    lastWidth = root.clientWidth;
    if (height === lastHeight) return;
    const isCovered = root.clientHeight - height > MIN_KEYBOARD_HEIGHT;
    const isKeyboardHidden = !isTurned && !isCovered && height - lastHeight > MIN_KEYBOARD_HEIGHT;
    // A keyboard that opens must not cover its field.
    const focused = height < lastHeight && document.activeElement?.closest('.field, .cart-line');
    const shown = focused || current;
    lastHeight = height;
    if (isKeyboardHidden) window.dispatchEvent(new Event(KEYBOARD_HIDDEN));
    // In a low window, dialogs and orders scroll as a whole. When that changes, they would be back at their beginning.
    if (shown?.closest('.dialog, .order'))
      (shown.closest('.field, .cart-line') ?? shown).scrollIntoView({ block: 'nearest' });
  };
  update();
  viewport.addEventListener('resize', update);
  viewport.addEventListener('scroll', update);
  // The user may return from the settings of the browser, where a new font size causes no event.
  window.addEventListener('focus', update);
  window.addEventListener('focusin', ({ target }) => {
    current = target as Element;
  });
  const followScroll = ({ target }: Event) => {
    const scrolled = target === document ? root : (target as Element);
    current = findLastVisibleRow(scrolled, top + lastHeight) ?? current;
  };
  window.addEventListener('scroll', followScroll, true);
}
