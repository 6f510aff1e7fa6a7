import { useController } from 'react-hook-form';
import type { Contact } from '../../catalog/catalog.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { SearchSelect } from '../../shell/ui/SearchSelect.tsx';
import type { Quotation } from './quotation.ts';
import type { QuotationFormOf } from './quotationForm.ts';

interface QuotationClientFieldProps {
  form: QuotationFormOf;
  clients: readonly Contact[] | undefined;
  stored: Quotation | undefined;
}

type Client = Pick<Contact, 'name'> & { client_id?: number | null };

const keyOf = ({ client_id }: Client) => String(client_id);

/** To whom is offered. A client who was deleted since is named, and has to give way. */
export function QuotationClientField({ form, clients = [], stored }: QuotationClientFieldProps) {
  const { t } = useTexts();
  const gone = stored?.is_client_gone && { client_id: stored.client_id, name: stored.client?.name ?? '' };
  const errorOf = (key: string) => (gone && key === keyOf(gone) ? t('quotations.clientGone') : undefined);
  const { field } = useController({ control: form.control, name: 'client_id', rules: { validate: errorOf } });
  return (
    <SearchSelect<Client>
      label={t('quotations.client')}
      placeholder={t('quotations.finalConsumer')}
      items={gone ? [gone, ...clients] : clients}
      keyOf={keyOf}
      textOf={({ name }) => name}
      error={errorOf(field.value)}
      ref={field.ref}
      value={field.value}
      onChoose={field.onChange}
    />
  );
}
