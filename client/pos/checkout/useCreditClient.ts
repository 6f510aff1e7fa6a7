import { useState } from 'react';
import type { Contact } from '../../catalog/catalogTypes.ts';
import { useChoices } from '../../shell/records/choices.ts';
import { isAnswered } from '../../shell/records/lists.ts';
import type { BillDialogProps } from '../bill/bill.ts';
import { clientOf } from '../bill/posTab.ts';

export type CreditClient = ReturnType<typeof useCreditClient>;

/** Client who buys a bill on credit: the selected one, or else that of the saved sale. */
export function useCreditClient({ bill, onEdit }: BillDialogProps, isShown: boolean) {
  const { selectedClientId, restoreMovement: saved } = bill;
  const [id, setId] = useState(selectedClientId || String(saved?.client_id ?? ''));
  const choices = useChoices<Contact>('/clients', { enabled: isShown });
  const known = clientOf(bill, Number(id));
  const isListed = choices.data?.some(
    ({ client_id, created_at }) =>
      // Servers of earlier versions do not list the time.
      String(client_id) === id && (!known?.created_at || !created_at || created_at === known.created_at),
  );
  const unlistedName = isListed ? undefined : known?.name;
  return {
    id,
    choices,
    /** Name of the selected client if the list, which may be outdated, lacks it. */
    unlistedName,
    /** True if the selected client was deleted, or lost with a restored backup. */
    isGone: unlistedName !== undefined && isAnswered(choices),
    /** Stores the client in the account, also if the sale is paid in the end. */
    choose(client: Contact | undefined) {
      const { client_id, name, created_at } = client ?? {};
      const selectedClientId = String(client_id ?? '');
      const selectedClient = { client_id, name, created_at };
      setId(selectedClientId);
      onEdit(tab => ({ ...tab, selectedClientId, selectedClient }));
    },
  };
}
