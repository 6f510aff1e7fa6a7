/*
 * Shows status, validity and totals of the quotation while it is being edited. It watches the form
 * instead of the stored record, so each change appears before anything is saved. The amounts come
 * from the same calculation as the line totals.
 */
import { useWatch } from 'react-hook-form';
import { useMoney } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DetailsList } from '../../shell/ui/DetailsList.tsx';
import { formatValidity, formTotals, type QuotationFormReturn } from './quotationForm.ts';
import { QuotationBadge } from './quotationStatus.tsx';

/** Totals of the edited quotation, always visible below its lines. */
export function QuotationSummary({ form }: { form: QuotationFormReturn }) {
  const { t, language } = useTexts();
  const money = useMoney();
  // The values arrive in the order of the names below, so both lists have to change together.
  const [items, discount, tax, status, validUntil] = useWatch({
    control: form.control,
    name: ['items', 'discount', 'tax', 'status', 'valid_until'],
  });
  // Blank lines are left out, and the discount and tax of the whole quotation are included.
  const totals = formTotals({ items, discount, tax });
  // Undefined for an empty date, which selects the text for a quotation without an end.
  const day = formatValidity(validUntil, language);
  return (
    <section className="quotation-summary" aria-label={t('quotations.summary')}>
      <div className="not-phone">
        <QuotationBadge status={status} />
        <p className="note">
          {t('quotations.lines', { count: items.length })} ·{' '}
          {day ? t('quotations.validThrough', { day }) : t('quotations.noValidity')}
        </p>
      </div>
      <DetailsList
        details={[
          [t('quotations.subtotal'), money(totals.subtotal)],
          [t('quotations.discount'), money(totals.discount)],
          [t('quotations.tax'), money(totals.tax)],
          [t('quotations.total'), money(totals.total_amount)],
        ]}
      />
    </section>
  );
}
