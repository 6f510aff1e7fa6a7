import { ChevronRight } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useDateTime, useMoney } from '../session/companySettings.ts';
import { createStore } from '../store.ts';
import { useTexts } from '../texts/useTexts.ts';
import { Button, IconButton } from '../ui/Button.tsx';
import { Notice } from '../ui/Signs.tsx';
import { sendAgain } from './sendOnce.ts';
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
export function SentRequests({ about, except = 'none', ...props }: SentRequestsProps) {
  const { t } = useTexts();
  const aside = putAside.use();
  const [place, setPlace] = useState(0);
  const open = useSent().filter(
    ({ id, path, isLost, outcome, account }) =>
      (isLost || outcome) &&
      ![id, account?.id].includes(except) &&
      (!about || path === about) &&
      !aside.includes(id),
  );
  const at = place % open.length;
  const sent = open[at];
  if (!sent) return null;
  return (
    <SentRequest sent={sent} {...props}>
      {open.length > 1 && (
        <span className="note marks">
          {t('sent.place', { at: at + 1, count: open.length })}
          <IconButton icon={ChevronRight} label={t('sent.next')} onClick={() => setPlace(at + 1)} />
        </span>
      )}
    </SentRequest>
  );
}

type SentRequestProps = Pick<SentRequestsProps, 'onShow' | 'dutiesOf'> & { sent: Sent; children: ReactNode };

function SentRequest({ sent, onShow, dutiesOf = () => [], children }: SentRequestProps) {
  const { t } = useTexts();
  const money = useMoney();
  const writeTime = useDateTime();
  const { title, outcome, account, body, sentAt } = sent;
  const change = account?.changeDue ?? 0;
  const stored = outcome?.stored;
  const isRefused = outcome && !stored;
  return (
    <Notice tone={stored ? 'good' : 'warn'}>
      <div className="marks">
        <span>
          <strong>{title}</strong> <small>{writeTime(sentAt)}</small>{' '}
          {isRefused
            ? (outcome.refusal?.message ?? t('sent.notStored'))
            : t(stored ? 'sent.stored' : 'sent.unknown')}
          {stored && change > 0 && ` ${t('sent.change', { amount: money(change) })}`}
          {stored && ` ${dutiesOf(stored).join(' ')}`}
        </span>
        {account && onShow && <Button onClick={() => onShow(account, sent)}>{t('sent.account')}</Button>}
        {account && !onShow && (
          <Button onClick={() => putAside.set([...putAside.get(), sent.id])}>{t('sent.aside')}</Button>
        )}
        {!account && isRefused && body && <Button onClick={() => sendAgain(sent)}>{t('sent.again')}</Button>}
        {!account && outcome && (
          <Button onClick={() => forget(sent)}>{t(stored ? 'sent.read' : 'sent.drop')}</Button>
        )}
        {children}
      </div>
    </Notice>
  );
}
