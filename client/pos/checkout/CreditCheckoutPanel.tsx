import { Plus } from 'lucide-react';
import { useState } from 'react';
import { ContactModal } from '../../catalog/ContactModal.tsx';
import type { Contact } from '../../catalog/catalogTypes.ts';
import { clientLabel } from '../../catalog/clientLabel.ts';
import { useChoices } from '../../shell/records/choices.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Options, SelectField } from '../../shell/ui/Field.tsx';
import { Failure } from '../../shell/ui/Signs.tsx';

interface CreditCheckoutPanelProps {
  clientId: string;
  /** Name of the selected client, if it was deleted since the sale. */
  deletedClient: string | undefined;
  onChoose: (clientId: string) => void;
}

/** Selects the client who buys on credit. */
export function CreditCheckoutPanel({ clientId, deletedClient, onChoose }: CreditCheckoutPanelProps) {
  const { t } = useTexts();
  const mayAddClient = useRights('clients', { withCashiers: true }).create;
  const [isAdding, setAdding] = useState(false);
  const clients = useChoices<Contact>('/clients');
  const chosen = clients.data?.find(({ client_id }) => String(client_id) === clientId);
  return (
    <>
      {clients.error ? (
        <Failure of={clients} />
      ) : (
        <SelectField
          label={t('checkout.client')}
          error={deletedClient && t('checkout.clientGone', { name: deletedClient })}
          note={chosen ? t('checkout.clientChosen', { name: chosen.name }) : t('checkout.clientNeeded')}
          value={clientId}
          onChange={event => onChoose(event.target.value)}
          after={
            mayAddClient && (
              <Button icon={Plus} onClick={() => setAdding(true)}>
                {t('checkout.newClient')}
              </Button>
            )
          }
        >
          <option value="">{t('checkout.noClient')}</option>
          <Options of={clients.data?.map(client => [client.client_id, clientLabel(client)])} />
        </SelectField>
      )}
      {isAdding && (
        <ContactModal
          kind="client"
          onSaved={async ({ client_id }) => {
            await clients.refetch();
            onChoose(String(client_id));
          }}
          onClose={() => setAdding(false)}
        />
      )}
    </>
  );
}
