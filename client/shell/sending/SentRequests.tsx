import { ChevronRight } from 'lucide-react';
import { Fragment, useState } from 'react';
import { useDateTime, useMoney } from '../session/companySettings.ts';
import { createStore } from '../store.ts';
import { useTexts } from '../texts/useTexts.ts';
import { Button, IconButton } from '../ui/Button.tsx';
import { Notice } from '../ui/Signs.tsx';
import { isNotStored, isOver, whyNotStored } from './fate.ts';
import { canBeRepeated, sendAgain } from './sendOnce.ts';
import { forget, type Sent, useSent } from './sent.ts';

interface SentRequestsProps {
  /** What else is left out than that which has this address. */
  about?: string;
  /** Leads to an account at a counter, where its charge is settled. Missing for those who may not sell. */
  onShow?: ((account: NonNullable<Sent['account']>, sent: Sent) => void) | undefined;
  /** What somebody has to do now that it is stored. */
  dutiesOf?: (stored: object) => string[];
  /** The request, or the account that it charges, of which another place tells. */
  except?: string;
}

/** What colleagues have to settle, and somebody has put aside until the next visit. */
const putAside = createStore<readonly string[]>([]);

/** What was sent and found nobody who waited for the answer, one by one. It stays in sight until somebody has decided. */
export function SentRequests({ about, except = 'none', onShow, dutiesOf = () => [] }: SentRequestsProps) {
  const { t } = useTexts();
  const money = useMoney();
  const writeTime = useDateTime();
  const aside = putAside.use();
  const [shown, show] = useState<string>();
  const open = useSent().filter(
    ({ id, path, fate, account }) =>
      fate.state !== 'onItsWay' &&
      ![id, account?.id].includes(except) &&
      (!about || path === about) &&
      !aside.includes(id),
  );
  // Nobody presses on another one than she has read, whatever comes and goes.
  const sent = open.find(({ id }) => id === shown) ?? open[0];
  if (sent?.id !== shown) show(sent?.id);
  if (!sent) return null;
  const at = open.indexOf(sent) + 1;
  const { id, title, fate, account, sentAt } = sent;
  const change = account?.changeDue ?? 0;
  const stored = fate.state === 'stored' ? fate.stored : undefined;
  return (
    <Notice tone={stored ? 'good' : 'warn'}>
      <div className="marks">
        <span>
          <strong>{title}</strong> <small>{writeTime(sentAt)}</small>{' '}
          {isNotStored(fate) ? whyNotStored(fate, t) : t(stored ? 'sent.stored' : 'sent.unknown')}
          {stored && change > 0 && ` ${t('sent.change', { amount: money(change) })}`}
          {stored && ` ${dutiesOf(stored).join(' ')}`}
        </span>
        {/* The second press of a double one would decide about the next one, unread. */}
        <Fragment key={id}>
          {account && onShow && <Button onClick={() => onShow(account, sent)}>{t('sent.account')}</Button>}
          {account && !onShow && (
            <Button onClick={() => putAside.set([...putAside.get(), id])}>{t('sent.aside')}</Button>
          )}
          {!account && isNotStored(fate) && canBeRepeated(sent) && (
            <Button onClick={() => sendAgain(sent)}>{t('sent.again')}</Button>
          )}
          {!account && isOver(fate) && (
            <Button onClick={() => forget(sent)}>{t(stored ? 'sent.read' : 'sent.drop')}</Button>
          )}
        </Fragment>
        {open.length > 1 && (
          <span className="note marks">
            {t('sent.place', { at, count: open.length })}
            <IconButton
              icon={ChevronRight}
              label={t('sent.next')}
              onClick={() => show(open[at % open.length]?.id)}
            />
          </span>
        )}
      </div>
    </Notice>
  );
}
