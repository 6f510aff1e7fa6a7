import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Form } from '../../shell/ui/Form.tsx';
import { selectOnFocus } from '../../shell/ui/selectOnFocus.ts';
import type { StockRow } from './stockGrid.ts';
import type { useReservations } from './useReservations.ts';
import '../../shell/ui/field.css';
import './stock.css';

interface ReservationFieldProps {
  row: StockRow;
  reservations: ReturnType<typeof useReservations>;
}

/** Form for the reserved quantity of a product at a location. */
export function ReservationField({ row, reservations }: ReservationFieldProps) {
  const { t } = useTexts();
  const { textOf, type, save, isSaving, savingOf } = reservations;
  return (
    <Form className="reservation row" saving={savingOf(row)} onSubmit={() => save(row)}>
      <label className="input number">
        <input
          inputMode="decimal"
          autoComplete="off"
          aria-label={`${row.product.name} · ${row.location.name} · ${t('reservedQuantity.reservedQuantity')}`}
          placeholder={t('reservedQuantity.enterQuantity')}
          value={textOf(row)}
          onChange={event => type(row, event.target.value)}
          {...selectOnFocus}
        />
      </label>
      <Button type="submit" disabled={isSaving}>
        {t(isSaving ? 'reservedQuantity.saving' : 'reservedQuantity.save')}
      </Button>
    </Form>
  );
}
