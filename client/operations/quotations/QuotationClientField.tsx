import { useMemo } from 'react';
import { useController } from 'react-hook-form';
import type { Contact } from '../../catalog/records.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { SearchSelect } from '../../shell/ui/SearchSelect.tsx';
import type { Quotation } from '../records.ts';
import { choosable } from './choosable.ts';
import type { QuotationFormOf } from './quotationForm.ts';

interface QuotationClientFieldProps {
  form: QuotationFormOf;
  clients: readonly Contact[] | undefined;
  stored: Quotation | undefined;
}

/** To whom is offered. A client who was deleted since is named, and has to give way. */
export function QuotationClientField({ form, clients = [], stored }: QuotationClientFieldProps) {
  const { t } = useTexts();
  const gone = stored?.is_client_gone ? String(stored.client_id) : undefined;
  const check = (key: string) => key !== gone || t('quotations.clientGone');
  const { field } = useController({ control: form.control, name: 'client_id', rules: { validate: check } });
  const name = stored?.client?.name ?? '';
  const choices = useMemo(() => {
    const there = clients.map(({ client_id, name }) => ({ key: String(client_id), text: name }));
    return gone ? [{ key: gone, text: name }, ...there] : there;
  }, [clients, gone, name]);
  return (
    <SearchSelect
      {...choosable}
      label={t('quotations.client')}
      placeholder={t('quotations.finalConsumer')}
      items={choices}
      error={field.value === gone ? t('quotations.clientGone') : undefined}
      ref={field.ref}
      value={field.value}
      onChoose={field.onChange}
    />
  );
}
