/*
 * The sign-in form for one company. Input is checked by the rules first, then sent together with
 * the company's id. A successful answer leads to a landing path and a stored session, a failed one
 * to a toast and an emptied password field. The form also opens the password recovery dialog,
 * which can hand an e-mail address back to it.
 */
import { useMutation } from '@tanstack/react-query';
import { ArrowLeftRight, KeyRound } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useForm } from 'react-hook-form';
import { useNavigate } from 'react-router';
import { toastService } from '../shell/notifications.ts';
import { fieldsOf, rulesOf } from '../shell/records/validationRules.ts';
import { requestPublicly } from '../shell/session/api.ts';
import { landingPathOf, type SignedInUser, signIn } from '../shell/session/session.ts';
import type { TextKey } from '../shell/texts/translator.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { TextField } from '../shell/ui/Field.tsx';
import { Form } from '../shell/ui/Form.tsx';
import { LazyDialog } from '../shell/ui/LazyDialog.tsx';
import type { LoginCompany } from './loginCompanies.ts';

/**
 * The import runs when this function is called, so the dialog's code is not needed to show the
 * form.
 */
const loadRecovery = () => import('./PasswordRecoveryDialog.tsx');

/** Rules with text keys as messages, so that a visible message follows a change of the language. */
const { required, email, atLeast } = rulesOf(key => key);
/**
 * Can be built once outside the component, because the messages are keys and need no translator
 * yet.
 */
const RULES = {
  email: { ...required, ...email },
  password: { ...required, ...atLeast(6, 'validation.passwordMinLength') },
};

interface SignInFormProps {
  /**
   * Its id goes into the login request, its name into the subtitle.
   */
  company: LoginCompany;
  /** Initial value of the e-mail field. */
  initialEmail: string;
  /**
   * Shown between the company button and the input fields.
   */
  status: ReactNode;
  /** Returns to the list of companies; undefined if there is only one. */
  onChange: (() => void) | undefined;
}

export function SignInForm({ company, initialEmail, status, onChange }: SignInFormProps) {
  const { t } = useTexts();
  const navigate = useNavigate();
  const [isRecovering, setRecovering] = useState(false);
  // The defaults count when the form is created; a later change of initialEmail does not overwrite
  // what the user typed.
  const form = useForm({ defaultValues: { email: initialEmail, password: '' } });
  const login = useMutation({
    mutationFn: (body: object) =>
      requestPublicly<{ user: SignedInUser; token: string }>('/auth/login', { method: 'POST', body }),
    onSuccess: ({ data: { user, token } }) => {
      // Worked out before signIn, so a user without any page to land on gets an error toast and no
      // session is started.
      const path = landingPathOf(user);
      if (!path) return toastService.error(t('auth.login.noRouteTitle'), t('auth.login.noRouteDesc'));
      // A returning user keeps the page that is open. Otherwise replaces the history entry, so that Back does not
      // return to the sign-in form.
      if (!signIn(user, token)) navigate(path, { replace: true });
      toastService.success(t('auth.login.loginSuccess'), t('auth.login.loginSuccessDesc'));
    },
    onError: error => {
      toastService.error(t('auth.login.loginFailed'), error.message || t('common.unexpectedError'));
      // Back to its default, the empty text. The e-mail stays, so only the password has to be
      // typed again.
      form.resetField('password');
    },
  });
  // handleSubmit calls this only if the rules are met. The test for a pending request covers
  // submits that do not come from the button, such as Enter, so that one login runs at a time.
  const send = form.handleSubmit(values => {
    if (!login.isPending) login.mutate({ ...values, company_id: company.company_id });
  });
  // Collects the props of one field. The name is part of the text keys: 'email' gives
  // auth.login.emailLabel and auth.login.emailPlaceholder, so each field in RULES needs both
  // texts.
  const field = (name: keyof typeof RULES) => {
    // Takes the error out of the rest, because it is still a text key and is translated on each
    // render.
    const { error, ...input } = fieldsOf(form)(name, RULES[name]);
    return {
      label: t(`auth.login.${name}Label`),
      placeholder: t(`auth.login.${name}Placeholder`),
      error: error && t(error as TextKey),
      // Marks both fields: the server does not tell which of the two was wrong.
      ...(login.isError && { 'aria-invalid': true }),
      ...input,
    };
  };

  // Once recovery reports an address through onSent, the form is reset to it with an empty
  // password, and these become the new defaults.
  return (
    <Form className="card" saving={login} onSubmit={send}>
      <div>
        <h1 className="title">{t('auth.login.title')}</h1>
        <p className="note">{t('auth.login.subtitle', { orgName: company.name })}</p>
      </div>
      {onChange && (
        <Button kind="soft" icon={ArrowLeftRight} onClick={onChange}>
          {t('auth.login.changeCompany')}
        </Button>
      )}
      {status}
      <TextField type="email" autoComplete="username" {...field('email')} />
      <TextField type="password" autoComplete="current-password" {...field('password')} />
      <Button kind="primary" type="submit" isBusy={login.isPending}>
        {t(login.isPending ? 'auth.login.signingIn' : 'auth.login.signIn')}
      </Button>
      <Button kind="quiet" icon={KeyRound} onClick={() => setRecovering(true)}>
        {t('auth.recovery.title')}
      </Button>
      {isRecovering && (
        <LazyDialog
          load={loadRecovery}
          company={company}
          email={form.getValues('email')}
          onSent={email => form.reset({ email, password: '' })}
          onClose={() => setRecovering(false)}
        />
      )}
    </Form>
  );
}
