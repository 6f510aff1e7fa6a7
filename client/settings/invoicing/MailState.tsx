import { useTexts } from '../../shell/texts/useTexts.ts';
import { type DianDocument, isAccepted } from './documents.ts';

/** E-mail status of an accepted invoice, if this server mails it. */
export function MailState({ document }: { document: DianDocument }) {
  const { t, explain } = useTexts();
  const { email_status: status, email_note: note } = document;
  if (!status || !isAccepted(document)) return null;
  const sentences = [
    t(`invoicing.mail.${status}`),
    note && explain(note),
    status === 'WAITING' && t('invoicing.mail.again'),
  ];
  return <p className="note">{sentences.filter(Boolean).join(' ')}</p>;
}
