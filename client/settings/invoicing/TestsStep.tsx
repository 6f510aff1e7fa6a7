import { useState } from 'react';
import { DOCUMENT_TYPES, type DocumentType, isNote } from '../../../shared/documentTypes.ts';
import { sampleTestInvoicePayload } from '../../../shared/sampleInvoice.ts';
import { useApiQuery } from '../../shell/records/useApiQuery.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Checkbox } from '../../shell/ui/Choices.tsx';
import { Options, SelectField, TextField } from '../../shell/ui/Field.tsx';
import { FormHead } from '../../shell/ui/FormHead.tsx';
import { openUndecidedField } from '../../shell/ui/openUndecidedField.ts';
import { SearchSelect } from '../../shell/ui/SearchSelect.tsx';
import { Notice } from '../../shell/ui/Signs.tsx';
import { type CorrectableInvoice, describeClientIn, findReplacedInvoice } from './documents.ts';
import { SetupSection } from './SetupSection.tsx';
import { TestPayloadDialog } from './TestPayloadDialog.tsx';
import { useInvoicingContext } from './useInvoicingSetup.ts';
import { ZipKeyCheck } from './ZipKeyCheck.tsx';

/** Selects the invoice that a note corrects. */
function CorrectedInvoice() {
  const { t } = useTexts();
  const { test, changeTest } = useInvoicingContext();
  const { data: invoices } = useApiQuery<CorrectableInvoice[]>('/dian/documents/correctable');
  return (
    <SearchSelect
      label={t('invoicing.tests.corrected')}
      placeholder={t(`invoicing.tests.${invoices?.length === 0 ? 'noInvoice' : 'chooseInvoice'}`)}
      items={invoices ?? []}
      keyOf={keyOf}
      textOf={({ full_number }) => full_number ?? ''}
      value={test.correctedId}
      onChoose={correctedId => changeTest({ correctedId })}
    />
  );
}

/** Names the customer of a sale's invoice who was typed, or comes from the invoice that it replaces. */
function CustomerCheck() {
  const { t } = useTexts();
  const { documents, test } = useInvoicingContext();
  const client = describeClientIn(test.payload);
  const isNamed = test.sale.trim() !== '' && client !== sampleTestInvoicePayload.client.name;
  const isShown = isNamed || findReplacedInvoice(documents.data ?? [], test.sale);
  if (test.type !== 'INVOICE' || !client || !isShown) return null;
  return (
    <Notice tone="warn">
      <strong>{t('invoicing.tests.customer', { client })}</strong>
      <p>{t('invoicing.tests.customerNote')}</p>
    </Notice>
  );
}

const keyOf = ({ dian_document_id }: CorrectableInvoice) => String(dian_document_id);

/** Form for creating test documents. */
export function TestsStep() {
  const { t } = useTexts();
  const { isReady, test, changeTest, saleError } = useInvoicingContext();
  const [isPayloadOpen, openPayload] = useState(false);
  return (
    <SetupSection layout="whole" title={t('invoicing.tests.title')}>
      {!isReady && (
        <Notice tone="bad">
          <strong>{t('invoicing.tests.incomplete')}</strong>
          <p>{t('invoicing.tests.incompleteNote')}</p>
        </Notice>
      )}
      <fieldset className="form" disabled={!isReady}>
        <SelectField
          label={t('invoicing.tests.type')}
          value={test.type}
          onChange={event => changeTest({ type: event.target.value as DocumentType })}
        >
          <Options of={DOCUMENT_TYPES.map(type => [type, t(`invoicing.tests.types.${type}`)])} />
        </SelectField>
        {isNote(test.type) && <CorrectedInvoice />}
        <TextField
          label={t('invoicing.tests.sale')}
          placeholder="POS-20261223-0001"
          error={saleError}
          autoComplete="off"
          value={test.sale}
          onChange={event => changeTest({ sale: event.target.value })}
        />
        <Checkbox
          label={t('invoicing.tests.sign')}
          checked={test.isSigned}
          onChange={event => changeTest({ isSigned: event.target.checked })}
        />
        <div className="whole tray stack">
          <FormHead title={t('invoicing.tests.payload')} note={t('invoicing.tests.payloadNote')}>
            <Button
              // The dialog can create the document, too.
              onClick={({ currentTarget }) =>
                openUndecidedField(currentTarget.closest('fieldset')) || openPayload(true)
              }
            >
              {t('invoicing.tests.editPayload')}
            </Button>
          </FormHead>
          <CustomerCheck />
        </div>
        <ZipKeyCheck />
      </fieldset>
      {isPayloadOpen && <TestPayloadDialog onClose={() => openPayload(false)} />}
    </SetupSection>
  );
}
