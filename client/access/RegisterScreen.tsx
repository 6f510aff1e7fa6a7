/*
 * Registers a company and its first user through a form of three steps. One form object holds the
 * values of all steps, and STEPS decides which fields are visible and checked before moving on.
 * The last step sends everything through register, which also recognises a company that was
 * created although the response got lost. After a success the user is led to the login screen,
 * with the new company and e-mail address as navigation state.
 */
import { useMutation } from '@tanstack/react-query';
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type MouseEvent, useEffect, useState } from 'react';
import { type RegisterOptions, type UseFormReturn, useForm } from 'react-hook-form';
import { Link, useNavigate } from 'react-router';
import { toastService } from '../shell/notifications.ts';
import { fieldsOf, rulesOf } from '../shell/records/validationRules.ts';
import { RequestError, requestPublicly } from '../shell/session/api.ts';
import type { SignedInUser } from '../shell/session/session.ts';
import { isWebDeployment, markLocalCompanyCreated } from '../shell/start/device.ts';
import type { TextKey } from '../shell/texts/translator.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { classes } from '../shell/ui/classes.ts';
import { TextField } from '../shell/ui/Field.tsx';
import { Form } from '../shell/ui/Form.tsx';
import { focusTooLongText } from '../shell/ui/useLengthError.ts';
import { PublicLayout } from './PublicLayout.tsx';
import { switchToOwnServer } from './switchToOwnServer.ts';

/**
 * The keys define Field. The compiler then demands an entry in INPUT_TYPES and RULES for a new
 * field, but not in STEPS, without which it never appears.
 */
const EMPTY = { fullName: '', username: '', companyName: '', email: '', password: '', confirmPassword: '' };
type Field = keyof typeof EMPTY;

/**
 * The order here is the order of the steps. The fields are both what a step shows and what "next"
 * validates.
 */
const STEPS = [
  { key: 'person', heading: 'auth.register.adminHeading', fields: ['fullName', 'username'] },
  { key: 'company', heading: 'auth.register.companyHeading', fields: ['companyName'] },
  { key: 'access', heading: 'auth.register.accessHeading', fields: ['email', 'password', 'confirmPassword'] },
] as const;

const SUBMIT_DELAY_MS = 700;
const NOTIFICATION_READING_MS = 1500;

const INPUT_TYPES: Record<Field, [type: string, autoComplete: string]> = {
  fullName: ['text', 'name'],
  username: ['text', 'username'],
  companyName: ['text', 'organization'],
  email: ['email', 'email'],
  password: ['password', 'new-password'],
  confirmPassword: ['password', 'new-password'],
};

/**
 * Fields without an entry, such as the e-mail and the passwords, get no maximum length from here.
 */
const MAX_LENGTHS: Partial<Record<Field, number>> = { fullName: 255, username: 50, companyName: 255 };

const NO_MATCH: TextKey = 'validation.passwordsDoNotMatch';

/** Refusal of the server, which is shown at the field. */
const EMAIL_TAKEN = 'User with this email already exists';

/** Rules with text keys as messages, so that a visible message follows a change of the language. */
const { required, email, atLeast } = rulesOf(key => key);
/** The same limits as on the server, which removes surrounding blanks first. */
const nameRules = (name: 'fullName' | 'username' | 'companyName', minLength: number) => ({
  ...required,
  ...atLeast(minLength, `validation.${name}MinLength`),
  // Blanks do not help to reach the minimum: " J " becomes "J" and is too short for a minimum of
  // 2.
  setValueAs: (text: string) => text.trim(),
});
/**
 * Passwords are not trimmed, so blanks in them count. The confirmation needs no rule of its own
 * against empty text: it has to equal the password, which is required.
 */
const RULES: Record<Field, RegisterOptions<typeof EMPTY>> = {
  fullName: nameRules('fullName', 2),
  username: nameRules('username', 3),
  companyName: nameRules('companyName', 2),
  email: { ...required, ...email },
  password: { ...required, ...atLeast(6, 'validation.passwordMinLength') },
  confirmPassword: { validate: (text, { password }) => text === password || NO_MATCH },
};

const hasNoResponse = (error: unknown) => error instanceof RequestError && error.status === undefined;

interface Registration {
  full_name: string;
  username: string;
  company_name: string;
  email: string;
  password: string;
  company: object;
}

/**
 * Creates the company and its first user. After an error it tries to sign in: the response to this or to an earlier
 * attempt may have been lost although the company was created.
 */
async function register(body: Registration): Promise<SignedInUser> {
  // The comma in the type parameter keeps the generic arrow function from being read as a JSX tag.
  const post = <Data,>(path: string, body: object) => requestPublicly<Data>(path, { method: 'POST', body });
  try {
    return (await post<SignedInUser>('/auth/register', body)).data;
  } catch (error) {
    const { email, password, company_name } = body;
    // A failed sign-in becomes undefined instead of throwing. The comparison below then fails, and
    // the user sees the original error of the registration, not that of this attempt.
    const signedIn = await post<{ user: SignedInUser }>('/auth/login', { email, password }).catch(
      () => undefined,
    );
    // These credentials belong to another company, so the new one was not created.
    if (signedIn?.data.user.company?.name !== company_name.trim()) throw error;
    // From here on, a recovered registration is handled like one that succeeded at once.
    return signedIn.data.user;
  }
}

/** Registration in three steps: the first user, the company, and the credentials of that user. */
export default function RegisterScreen() {
  const { t, explain } = useTexts();
  const navigate = useNavigate();
  const [index, setIndex] = useState(0);
  const form = useForm({ defaultValues: EMPTY });
  // The index stays between 0 and 2, as "back" is missing on the first step and "next" on the
  // last; the fallback only satisfies the type.
  const step = STEPS[index] ?? STEPS[0];
  const isLast = index === STEPS.length - 1;
  const canSubmit = useDelayedSubmit(isLast);

  // Runs after mounting and not again when the step changes.
  useEffect(switchToOwnServer, []);

  const registration = useMutation({
    mutationFn: register,
    // Company and e-mail come from the server's record, not from the form. LoginScreen reads both
    // from the navigation state to preselect the company and fill in the address.
    onSuccess: ({ company, email }) => {
      if (!isWebDeployment()) markLocalCompanyCreated();
      toastService.success(t('auth.register.registerSuccess'), t('auth.register.registerSuccessDesc'));
      // Leaves 1.5 seconds for reading the notification. Meanwhile isSuccess keeps the submit
      // button disabled, so the form cannot be sent twice.
      setTimeout(() => navigate('/login', { state: { company, email } }), NOTIFICATION_READING_MS);
    },
    onError: error => {
      // Without a response, the company may have been created.
      const title = hasNoResponse(error) ? 'common.error' : 'auth.register.registerFailed';
      toastService.error(t(title), error.message || t('common.unexpectedError'));
      // The constant goes through explain before the comparison, because error.message is expected
      // in that wording.
      if (error.message !== explain(EMAIL_TAKEN)) return;
      // Stores the unexplained text, as StepField explains it on rendering. The field can take the
      // focus because submitting is only possible on the last step, which shows it.
      form.setError('email', { message: EMAIL_TAKEN }, { shouldFocus: true });
    },
  });
  // react-hook-form keeps the values of fields that are no longer mounted, so the earlier steps
  // are still included. The confirmation is only compared and never sent.
  const create = form.handleSubmit(({ fullName, companyName, username, email, password }) =>
    registration.mutate({
      full_name: fullName,
      username,
      company_name: companyName,
      email,
      password,
      company: { name: companyName, email, source: 'self_service_onboarding' },
    }),
  );
  // Checks only the fields of the current step, since errors in later ones would not be visible
  // yet. A text that is too long stops the move before the other rules run.
  const goToNextStep = async ({ currentTarget }: MouseEvent<HTMLButtonElement>) => {
    if (focusTooLongText(currentTarget.form)) return;
    // The index is the one from the render in which the button was pressed, so two presses handled
    // by the same render advance one step, not two.
    if (await form.trigger(step.fields, { shouldFocus: true })) setIndex(index + 1);
  };

  const stepText = t('auth.register.stepOf', { current: index + 1, total: STEPS.length });
  return (
    <PublicLayout>
      <Form className="card" saving={registration}>
        <div>
          <p className="note">
            {t('auth.register.initialSetup')} · {stepText}
          </p>
          <h1 className="title">{t(`auth.register.stepCopy.${step.key}.title`)}</h1>
          <p className="note">{t(`auth.register.stepCopy.${step.key}.subtitle`)}</p>
        </div>
        <ol className="progress" aria-label={t('auth.register.progressLabel')}>
          {STEPS.map(({ key }, position) => (
            <li
              key={key}
              className={classes(position <= index && 'reached')}
              aria-current={position === index ? 'step' : undefined}
            >
              {t(`auth.register.steps.${key}`)}
            </li>
          ))}
        </ol>
        <h2>{t(step.heading)}</h2>
        {step.fields.map(name => (
          <StepField key={name} form={form} name={name} />
        ))}
        <div className="steps">
          {index > 0 && (
            <Button icon={ChevronLeft} onClick={() => setIndex(index - 1)}>
              {t('common.back')}
            </Button>
          )}
          {isLast ? (
            <Button
              key="create"
              kind="primary"
              disabled={!canSubmit || registration.isSuccess}
              isBusy={registration.isPending}
              onClick={create}
            >
              {t(registration.isPending ? 'auth.register.creatingAccount' : 'auth.register.createAccount')}
            </Button>
          ) : (
            <Button key="next" kind="primary" onClick={goToNextStep}>
              {t('common.next')}
              <ChevronRight aria-hidden />
            </Button>
          )}
        </div>
        <p className="note">
          {t('auth.register.haveAccount')} <Link to="/login">{t('auth.register.signIn')}</Link>
        </p>
      </Form>
    </PublicLayout>
  );
}

/** Enables the submit button after a delay: it replaces "next", and a double press there must not submit the form. */
function useDelayedSubmit(isLast: boolean) {
  const [canSubmit, setCanSubmit] = useState(false);
  useEffect(() => {
    // Returning to the last step starts the delay anew.
    setCanSubmit(false);
    if (!isLast) return;
    // A second press 200 ms after "next" meets a disabled button; after 700 ms the button works.
    const timer = setTimeout(() => setCanSubmit(true), SUBMIT_DELAY_MS);
    // Leaving the last step early cancels the timer, which would otherwise enable the button on
    // another step.
    return () => clearTimeout(timer);
  }, [isLast]);
  return canSubmit;
}

function StepField({ form, name }: { form: UseFormReturn<typeof EMPTY>; name: Field }) {
  const { t, explain } = useTexts();
  const [type, autoComplete] = INPUT_TYPES[name];
  // The error is taken out of the input props because it still has to be translated before
  // TextField shows it.
  const { error, ...input } = fieldsOf(form)(name, RULES[name]);
  return (
    <TextField
      label={t(`auth.register.${name}Label`)}
      placeholder={t(`auth.register.${name}Placeholder`)}
      type={type}
      autoComplete={autoComplete}
      maxLength={MAX_LENGTHS[name]}
      // The message is a text key, or a refusal of the server.
      error={error && explain(t(error as TextKey))}
      {...input}
    />
  );
}
