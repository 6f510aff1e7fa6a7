/*
 * Requests a password recovery for one company and an e-mail address, which starts as the one from
 * the sign-in form. After a success, the parent receives the address that was used and the dialog
 * closes.
 */
import { useState } from 'react';
import { useNotifyingMutation } from '../shell/outbox/useOutboxMutation.ts';
import { requestPublicly } from '../shell/session/api.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { TextField } from '../shell/ui/Field.tsx';
import { FormDialog } from '../shell/ui/FormDialog.tsx';
import type { LoginCompany } from './loginCompanies.ts';

interface PasswordRecoveryDialogProps {
  company: LoginCompany;
  /** The address in the sign-in form. */
  email: string;
  onSent: (email: string) => void;
  onClose: () => void;
}

export default function PasswordRecoveryDialog(props: PasswordRecoveryDialogProps) {
  const { company, onSent, onClose } = props;
  const { t } = useTexts();
  // The prop is only the initial value: a later change of it does not overwrite what was typed.
  const [typed, type] = useState(props.email);
  // The trimmed address is used for the readiness check, the request and onSent, so blanks alone
  // cannot be submitted.
  const email = typed.trim();
  const requestRecovery = async () => {
    const { data } = await requestPublicly<{ deliveredBy: string }>('/auth/recover-password', {
      method: 'POST',
      body: { company_id: company.company_id, email },
    });
    // A request can succeed without the mail having gone out this way. Throwing turns such an
    // answer into a failure, so neither the success text nor onDone follows.
    if (data.deliveredBy !== 'admin_portal_email') throw new Error(t('auth.recovery.notSent'));
  };
  const recovery = useNotifyingMutation(requestRecovery, {
    done: t('auth.recovery.sent'),
    doneNote: t('auth.recovery.sentDesc'),
    failed: t('auth.recovery.failed'),
    // The address is handed over before the dialog is closed.
    onDone: () => {
      onSent(email);
      onClose();
    },
  });

  return (
    <FormDialog
      title={t('auth.recovery.title')}
      note={t('auth.recovery.description')}
      submit={t('auth.recovery.send')}
      saving={recovery}
      isReady={email !== ''}
      onSubmit={() => recovery.mutate(undefined)}
      onClose={onClose}
    >
      <TextField isWhole label={t('auth.recovery.company')} value={company.name} disabled />
      <TextField
        isWhole
        label={t('auth.recovery.email')}
        note={t('auth.recovery.emailNote')}
        type="email"
        value={typed}
        onChange={event => type(event.target.value)}
      />
    </FormDialog>
  );
}
