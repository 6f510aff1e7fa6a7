/*
 * Draws the searchable client choice of a quotation and binds it to client_id in the form. Ids are
 * compared as text, because the form holds them as text. A stored client that is gone goes in
 * front of the loaded list, so that its name can still be shown while one shared check marks it as
 * an error.
 */
import { useController } from 'react-hook-form';
import type { Contact } from '../../catalog/catalogTypes.ts';
import { clientLabel } from '../../catalog/clientLabel.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { SearchSelect } from '../../shell/ui/SearchSelect.tsx';
import type { QuotationFormReturn } from './quotationForm.ts';
import type { Quotation } from './quotationTypes.ts';

interface QuotationClientFieldProps {
  form: QuotationFormReturn;
  clients: readonly Contact[] | undefined;
  stored: Quotation | undefined;
}

type Client = Pick<Contact, 'name' | 'phone'> & { client_id?: number | null };

const keyOf = ({ client_id }: Client) => String(client_id);

/** Client of a quotation. A deleted client is shown by name, and has to be replaced. */
export function QuotationClientField({ form, clients = [], stored }: QuotationClientFieldProps) {
  const { t } = useTexts();
  const deletedClient = stored?.is_client_gone && {
    client_id: stored.client_id,
    name: stored.client?.name ?? '',
    phone: stored.client?.phone ?? null,
  };
  // Serves both the validation rule and the error shown on each render, so a deleted client is
  // marked as soon as the form opens and not only on saving. Undefined means valid.
  const errorOf = (key: string) =>
    deletedClient && key === keyOf(deletedClient) ? t('quotations.clientGone') : undefined;
  const { field } = useController({ control: form.control, name: 'client_id', rules: { validate: errorOf } });
  return (
    <SearchSelect<Client>
      label={t('quotations.client')}
      placeholder={t('quotations.finalConsumer')}
      items={deletedClient ? [deletedClient, ...clients] : clients}
      keyOf={keyOf}
      textOf={clientLabel}
      error={errorOf(field.value)}
      ref={field.ref}
      value={field.value}
      onChoose={field.onChange}
    />
  );
}
