import { ChevronLeft, ChevronRight, Pencil, X } from 'lucide-react';
import { type MouseEvent, type RefObject, useEffect, useRef, useState } from 'react';
import { toastService } from '../../shell/notifications.ts';
import { useAccountEntry } from '../../shell/outbox/outboxEntries.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { IconButton } from '../../shell/ui/Button.tsx';
import { classes } from '../../shell/ui/classes.ts';
import { Badge } from '../../shell/ui/Signs.tsx';
import { addedGoods, hasData, type PosTab } from '../bill/posTab.ts';
import { totalPaidByGuests } from '../bill/splitGuests.ts';
import type { SaleTabs } from './useSaleTabs.ts';
import './account.css';

/** State of the row of tabs. A new tab opens it if it is hidden. */
export type TabRow = 'hidden' | 'shown' | 'openedByNewTab';

type SaleTabBarProps = SaleTabs & { mayDecrease: boolean };

type Side = 'left' | 'right';

/** Side on which the row cuts off a tab, or undefined if the whole tab is in view. Widths are fractions of pixels. */
function sideCuttingOff(tab: Element): Side | undefined {
  const [row, { left, right }] = [tab.parentElement?.getBoundingClientRect(), tab.getBoundingClientRect()];
  if (!row) return undefined;
  if (left < row.left - 1) return 'left';
  return right > row.right + 1 ? 'right' : undefined;
}

/** Tabs of the open accounts, in a row that scrolls sideways: by touch, by the wheel, and with two buttons. */
export function SaleTabBar({ isUnexpected, ...props }: SaleTabBarProps & { isUnexpected: boolean }) {
  const { t } = useTexts();
  const row = useRef<HTMLUListElement>(null);
  /** Scrolls to the next tabs that are cut off on this side, by as many as fit. */
  const scrollOn = (side: Side) => {
    const hidden = [...(row.current?.children ?? [])].filter(tab => sideCuttingOff(tab) === side);
    const next = side === 'left' ? hidden.at(-1) : hidden[0];
    next?.scrollIntoView({ block: 'nearest', inline: side === 'left' ? 'end' : 'start' });
  };
  return (
    <div className={classes('sale-tabs', isUnexpected && 'unexpected')}>
      <ul ref={row} onWheel={({ deltaY }) => row.current?.scrollBy({ left: deltaY })}>
        {props.all.map(tab => (
          <SaleTabChip key={tab.id} {...props} tab={tab} />
        ))}
      </ul>
      <IconButton
        className="earlier"
        icon={ChevronLeft}
        label={t('sale.earlierTabs')}
        onClick={() => scrollOn('left')}
      />
      <IconButton
        className="later"
        icon={ChevronRight}
        label={t('sale.laterTabs')}
        onClick={() => scrollOn('right')}
      />
    </div>
  );
}

function SaleTabChip(props: SaleTabBarProps & { tab: PosTab }) {
  const { tab, active, show, edit, close, mayDecrease } = props;
  const isActive = tab.id === active.id;
  const isSent = useAccountEntry(tab.id) !== undefined;
  const hasGoods = addedGoods(tab).length > 0;
  const { t } = useTexts();
  /** Deletes the account with its lines. Refused for the same reasons as removing a line. */
  const closeAccount = () => {
    const refuse = (reason: 'guestsHavePaid' | 'mayNotDecrease') =>
      toastService.error(t('sale.keepsTab'), t(`sale.${reason}`));
    if (totalPaidByGuests(tab) > 0) return refuse('guestsHavePaid');
    if (!mayDecrease && hasGoods) return refuse('mayNotDecrease');
    // Asks with the account's name: tabs move when another window closes one, perhaps just before the press.
    if (!hasData(tab) || window.confirm(`${tab.name}: ${t('sale.closeTabNote')}`)) close(tab.id);
  };
  const rename = () => {
    const name = window.prompt(t('sale.tabName'), tab.name)?.trim();
    if (name) edit(now => ({ ...now, name }), tab.id);
  };
  const chip = useRef<HTMLLIElement>(null);
  const isCutOff = useIsCutOff(chip);
  /**
   * Scrolls to a tab that is cut off. Only its name can be pressed: the visible strip could be the button that closes it.
   * Keys have scrolled it into view already.
   */
  const showCutOff = (event: MouseEvent) => {
    if (event.detail === 0 || !sideCuttingOff(event.currentTarget)) return;
    const name = event.currentTarget.firstElementChild;
    if (!name?.contains(event.target as Element)) event.stopPropagation();
    event.currentTarget.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  };
  // Scrolls to the selected tab: that of a new account is the last one, which may be out of view.
  useEffect(() => {
    const { current: tab } = chip;
    if (!isActive || !tab?.parentElement) return;
    const observer = new ResizeObserver(() => {
      // A tab that is in view stays under the pointer.
      if (sideCuttingOff(tab)) tab.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    });
    // The name and the badges change the width of the tab, and a tablet that is turned that of the row.
    for (const element of [tab, tab.parentElement]) observer.observe(element);
    return () => observer.disconnect();
  }, [isActive]);
  return (
    <li ref={chip} className={classes(isCutOff && 'cut-off')} onClickCapture={showCutOff}>
      <button
        type="button"
        className={classes(hasGoods && 'has-goods')}
        title={hasGoods ? t('sale.tabHasGoods') : undefined}
        aria-current={isActive || undefined}
        onClick={() => show(tab.id)}
      >
        <span className="name one-line">{tab.name}</span>
        {tab.splitGuests.length > 0 && <Badge>{t('sale.divided')}</Badge>}
        {tab.restoreMovement && <Badge>{t('sale.edited')}</Badge>}
      </button>
      <button
        type="button"
        aria-label={t('sale.renameTab')}
        title={t('sale.renameTab')}
        disabled={isSent}
        onClick={rename}
      >
        <Pencil aria-hidden className="small" />
      </button>
      <button
        type="button"
        aria-label={t('sale.closeTab')}
        title={t('common.close')}
        disabled={isSent}
        onClick={closeAccount}
      >
        <X aria-hidden className="small" />
      </button>
    </li>
  );
}

/** True while a tab is not in view as a whole. */
function useIsCutOff(chip: RefObject<HTMLLIElement | null>) {
  const [isCutOff, setCutOff] = useState(false);
  useEffect(() => {
    const { current: tab } = chip;
    if (!tab) return;
    const update = () => setCutOff(sideCuttingOff(tab) !== undefined);
    const observer = new IntersectionObserver(update, { root: tab.parentElement, threshold: [0, 0.99, 1] });
    observer.observe(tab);
    return () => observer.disconnect();
  }, [chip]);
  return isCutOff;
}
