/*
 * Edits the mail server settings and the message that customers receive with an invoice, and
 * previews the result. The setting fields find their values by name, and both parts read the same
 * settings from the invoicing context. Subject and message fall back to shared defaults, and the
 * chosen texts go to the fields as well as to the preview.
 */
import {
  DEFAULT_SUBJECT,
  defaultInvoiceEmailTemplate,
  EMAIL_VARIABLES,
} from '../../../shared/invoiceEmail.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { TextArea } from '../../shell/ui/Field.tsx';
import { renderInvoiceEmailSubject, renderInvoiceEmailTemplate } from './emailTemplate.ts';
import { SettingNumber, SettingSecret, SettingSwitch, SettingText, useSetting } from './SettingFields.tsx';
import { SetupSection } from './SetupSection.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';

/** SMTP server and template for mailing accepted invoices to customers. */
export function InvoiceEmailSettingsCard() {
  const { t } = useTexts();
  const { settings } = useInvoicingContext();
  // The password field doesn't receive the stored password. Its placeholder tells from
  // has_smtp_password that one exists, so that an empty field isn't taken for a missing password.
  return (
    <>
      <SetupSection layout="form" title={t('invoicing.email.title')}>
        <div className="whole">
          <SettingSwitch name="smtp_enabled" />
        </div>
        <SettingText name="smtp_host" placeholder="smtp.mitienda.example" />
        <SettingNumber name="smtp_port" placeholder="465" />
        <SettingSwitch name="smtp_secure" isUsual />
        <SettingText name="smtp_user" />
        <SettingSecret
          name="smtp_password"
          placeholder={settings.has_smtp_password ? t('invoicing.email.passwordStored') : ''}
        />
        <SettingText name="smtp_from_email" type="email" placeholder="facturas@mitienda.example" />
        <SettingText name="smtp_from_name" />
      </SetupSection>
      <Message />
    </>
  );
}

/** Template of the e-mail, with a preview. */
function Message() {
  const { t } = useTexts();
  const { settings } = useInvoicingContext();
  // Using || instead of ?? makes an emptied subject fall back to the default, too. Clearing the
  // field therefore brings the default text back.
  const subject = settings.invoice_email_subject_template || DEFAULT_SUBJECT;
  const message = settings.invoice_email_html_template || defaultInvoiceEmailTemplate;
  // In the text area, value must come after the spread of useSetting, since the later prop wins;
  // the other way round, a value from the hook could hide the default template. The preview
  // renders the same subject and message as the fields, with the variables filled in from the
  // settings, so it matches what is being edited.
  return (
    <>
      <SetupSection title={t('invoicing.email.message')}>
        <SettingText name="invoice_email_subject_template" value={subject} />
        <SettingText name="invoice_email_logo_url" type="url" placeholder="https://..." />
        <TextArea
          {...useSetting('invoice_email_html_template')}
          value={message}
          className="input source"
          rows={14}
          spellCheck={false}
        />
        <p className="note">{t('invoicing.email.variables', { names: EMAIL_VARIABLES.join(', ') })}</p>
        <fieldset className="attachments">
          <legend>{t('invoicing.email.attachments')}</legend>
          <SettingSwitch name="invoice_email_attach_pdf" isUsual />
          <SettingSwitch name="invoice_email_attach_xml" isUsual />
          <SettingSwitch name="invoice_email_attach_zip" />
        </fieldset>
      </SetupSection>
      <SetupSection title={t('invoicing.email.preview')}>
        <p>{t('invoicing.email.subject', { subject: renderInvoiceEmailSubject(subject, settings) })}</p>
        {/* The sandbox prevents scripts and forms in the user's HTML. */}
        <iframe
          className="preview"
          title={t('invoicing.email.frame')}
          sandbox=""
          srcDoc={renderInvoiceEmailTemplate(message, settings)}
        />
      </SetupSection>
    </>
  );
}
