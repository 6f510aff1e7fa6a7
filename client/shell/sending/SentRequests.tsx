import { useMoney } from '../session/companySettings.ts';
import { useTexts } from '../texts/useTexts.ts';
import { Button } from '../ui/Button.tsx';
import { Notice } from '../ui/Signs.tsx';
import { sendAgain } from './sendOnce.ts';
import { forget, type Sent, useSent } from './sent.ts';

interface SentRequestsProps {
  /** Leads to an account at a counter, where its charge is settled. */
  onShow: (account: NonNullable<Sent['account']>, sent: Sent) => void;
  /** The account that tells of its charge itself. */
  except?: string;
}

/** All that was sent and found nobody who waited for the answer. It stays in sight until somebody has decided. */
export function SentRequests({ onShow, except = '' }: SentRequestsProps) {
  const open = useSent().filter(sent => (sent.isLost || sent.outcome) && sent.account?.id !== except);
  return open.map(sent => <SentRequest key={sent.id} sent={sent} onShow={onShow} />);
}

function SentRequest({ sent, onShow }: { sent: Sent } & Pick<SentRequestsProps, 'onShow'>) {
  const { t } = useTexts();
  const money = useMoney();
  const { title, outcome, account, body } = sent;
  const change = account?.changeDue ?? 0;
  const isStored = outcome?.stored !== undefined;
  const isRefused = outcome && !outcome.stored;
  return (
    <Notice tone={isStored ? 'good' : 'warn'}>
      <div className="marks">
        <span>
          <strong>{title}</strong>{' '}
          {isRefused
            ? (outcome.refused ?? t('sent.notStored'))
            : t(isStored ? 'sent.stored' : 'sent.unknown')}
          {isStored && change > 0 && ` ${t('sent.change', { amount: money(change) })}`}
        </span>
        {account && <Button onClick={() => onShow(account, sent)}>{t('sent.account')}</Button>}
        {!account && isRefused && body && <Button onClick={() => sendAgain(sent)}>{t('sent.again')}</Button>}
        {!account && outcome && (
          <Button onClick={() => forget(sent)}>{t(isStored ? 'sent.read' : 'sent.drop')}</Button>
        )}
      </div>
    </Notice>
  );
}
