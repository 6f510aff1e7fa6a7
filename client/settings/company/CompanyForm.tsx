/*
 * Renders the editable company details and leaves loading, validation on submit, upload and saving
 * to useCompanyForm. Text inputs and selects are registered with the form that the hook returns,
 * while the logo has its own state there and is passed on to CompanyLogo. One submit button covers
 * both, since the hook uploads a picked logo before it saves the fields.
 */
import type { UseQueryResult } from '@tanstack/react-query';
import { fieldsOf, rulesOf } from '../../shell/records/validationRules.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { Options, SelectField, TextArea, TextField } from '../../shell/ui/Field.tsx';
import { Form } from '../../shell/ui/Form.tsx';
import { CompanyLogo } from './CompanyLogo.tsx';
import { COMPANY_OPTIONS, type Company, valuesOf } from './companyForm.ts';
import { useCompanyForm } from './useCompanyForm.ts';

/**
 * Needs a loaded company: the query result goes to the hook for the form's stored state, and the
 * company itself supplies starting values, select options and the target of the save.
 */
export function CompanyForm({ stored, company }: { stored: UseQueryResult<Company>; company: Company }) {
  const { t, language } = useTexts();
  const { required, email } = rulesOf(t);
  // isUploading covers the logo upload alone, whereas isBusy is also true while the company is
  // being saved or the logo removed.
  const { form, logo, isUploading, isBusy, save, saving } = useCompanyForm(stored, company);
  // Used for the two inputs that carry rules, name and email. The others call form.register
  // directly.
  const field = fieldsOf(form);
  /** Includes the stored value, because another program may have set one that is not offered here. */
  const choicesOf = (name: keyof typeof COMPANY_OPTIONS) => [
    ...new Set([...COMPANY_OPTIONS[name], valuesOf(company)[name]]),
  ];
  // With fallback "none", a currency code without a known name gives undefined instead of the code
  // itself. Otherwise nameOf would show the code twice.
  const currencies = new Intl.DisplayNames([language], { type: 'currency', fallback: 'none' });
  // In English "USD" becomes "USD - US Dollar". A code without a name loses its undefined part in
  // the filter and stands alone, with no trailing dash.
  const nameOf = (currency: string) => [currency, currencies.of(currency)].filter(Boolean).join(' - ');
  // The upload is checked before this text is used, because isBusy is true during an upload as
  // well and would otherwise hide the "uploading" label.
  const saveText = isBusy ? 'organizationSettings.saving' : 'organizationSettings.saveChanges';

  return (
    <Form className="card" saving={saving} onSubmit={save}>
      <CardHead className="reach" title={t('organizationSettings.companyInfoTitle')}>
        <Button kind="primary" type="submit" isBusy={isBusy}>
          {t(isUploading ? 'organizationSettings.uploading' : saveText)}
        </Button>
      </CardHead>
      <div className="parts">
        <div>
          <TextField
            label={`${t('organizationSettings.companyNameLabel')} *`}
            placeholder={t('organizationSettings.companyNamePlaceholder')}
            autoComplete="organization"
            maxLength={255}
            {...field('name', required)}
          />
          <TextField
            label={t('organizationSettings.emailLabel')}
            placeholder={t('organizationSettings.emailPlaceholder')}
            type="email"
            maxLength={255}
            {...field('email', {
              // The address is optional, so blank text passes. Any other text must match the
              // pattern: "ana@" fails the test, and the chain then ends in the message, which
              // becomes the field's error.
              validate: text => !text.trim() || email.pattern.value.test(text) || email.pattern.message,
            })}
          />
          <TextField
            label={t('organizationSettings.phoneLabel')}
            placeholder={t('organizationSettings.phonePlaceholder')}
            type="tel"
            maxLength={50}
            {...form.register('phone')}
          />
        </div>
        <div>
          <SelectField label={t('organizationSettings.currencyLabel')} {...form.register('currency')}>
            <Options of={choicesOf('currency').map(currency => [currency, nameOf(currency)])} />
          </SelectField>
          <SelectField label={t('organizationSettings.dateFormatLabel')} {...form.register('date_format')}>
            <Options of={choicesOf('date_format').map(format => [format, format])} />
          </SelectField>
          <SelectField label={t('organizationSettings.timezoneLabel')} {...form.register('timezone')}>
            <Options of={choicesOf('timezone').map(zone => [zone, zone])} />
          </SelectField>
        </div>
        <div className="whole">
          <CompanyLogo {...logo} isBusy={isBusy} />
        </div>
        <div className="whole">
          <TextArea
            label={t('organizationSettings.addressLabel')}
            placeholder={t('organizationSettings.addressPlaceholder')}
            rows={2}
            {...form.register('address')}
          />
        </div>
      </div>
    </Form>
  );
}
