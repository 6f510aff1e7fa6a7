import type { UseFormRegisterReturn } from 'react-hook-form';
import { fieldsOf, rulesOf } from '../../shell/records/rules.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Options, SelectField, TextArea, TextField } from '../../shell/ui/Field.tsx';
import { CompanyLogo } from './CompanyLogo.tsx';
import { type Company, CURRENCIES, DATE_FORMATS, TIME_ZONES } from './companyForm.ts';
import { useCompanySaving } from './useCompanySaving.ts';
import '../../shell/ui/lists.css';

export function CompanyForm({ company }: { company: Company }) {
  const { t, language } = useTexts();
  const { required, email } = rulesOf(t);
  const { form, logo, isUploading, isBusy, save } = useCompanySaving(company);
  const field = fieldsOf(form);
  const currencies = new Intl.DisplayNames([language], { type: 'currency', fallback: 'none' });
  const nameOf = (currency: string) => [currency, currencies.of(currency)].filter(Boolean).join(' - ');
  const saveText = isBusy ? 'organizationSettings.saving' : 'organizationSettings.saveChanges';

  return (
    <form className="card" onSubmit={save} noValidate>
      <div className="list-head reach">
        <h1 className="title">{t('organizationSettings.companyInfoTitle')}</h1>
        <div className="actions">
          <Button kind="primary" type="submit" isBusy={isBusy}>
            {t(isUploading ? 'organizationSettings.uploading' : saveText)}
          </Button>
        </div>
      </div>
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
          <OptionField
            label={t('organizationSettings.currencyLabel')}
            options={CURRENCIES}
            stored={company.currency}
            nameOf={nameOf}
            field={form.register('currency')}
          />
          <OptionField
            label={t('organizationSettings.dateFormatLabel')}
            options={DATE_FORMATS}
            stored={company.date_format}
            field={form.register('date_format')}
          />
          <OptionField
            label={t('organizationSettings.timezoneLabel')}
            options={TIME_ZONES}
            stored={company.timezone}
            field={form.register('timezone')}
          />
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
    </form>
  );
}

interface OptionFieldProps {
  label: string;
  options: readonly string[];
  /** Another program may have stored a value that is not offered here. */
  stored: string | null;
  nameOf?: (option: string) => string;
  field: UseFormRegisterReturn;
}

function OptionField({ label, options, stored, nameOf = option => option, field }: OptionFieldProps) {
  const offered = [...new Set([...options, ...(stored ? [stored] : [])])];
  return (
    <SelectField label={label} {...field}>
      <Options of={offered.map(option => [option, nameOf(option)])} />
    </SelectField>
  );
}
