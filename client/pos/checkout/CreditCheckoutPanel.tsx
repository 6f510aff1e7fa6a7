import { Plus } from 'lucide-react';
import { useState } from 'react';
import { ContactModal } from '../../catalog/ContactModal.tsx';
import { clientLabel } from '../../catalog/clientLabel.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Options, SelectField } from '../../shell/ui/Field.tsx';
import { Failure } from '../../shell/ui/Signs.tsx';
import type { CreditClient } from './useCreditClient.ts';

/** Selects the client who buys on credit. */
export function CreditCheckoutPanel({ client }: { client: CreditClient }) {
  const { t } = useTexts();
  const mayAddClient = useRights('clients', { withCashiers: true }).create;
  const [isAdding, setAdding] = useState(false);
  const { id, choices, unlistedName, isGone, choose } = client;
  const find = (key: string) => choices.data?.find(({ client_id }) => String(client_id) === key);
  const name = unlistedName ?? find(id)?.name;
  return (
    <>
      {(choices.data || !choices.error) && (
        <SelectField
          label={t('checkout.client')}
          error={isGone ? t('checkout.clientGone', { name }) : undefined}
          note={name ? t('checkout.clientChosen', { name }) : t('checkout.clientNeeded')}
          value={id}
          onChange={event => choose(find(event.target.value))}
          after={
            mayAddClient && (
              <Button icon={Plus} onClick={() => setAdding(true)}>
                {t('checkout.newClient')}
              </Button>
            )
          }
        >
          <option value="">{t('checkout.noClient')}</option>
          {/* Comes first, because another client may have the same key by now. */}
          {unlistedName && <option value={id}>{unlistedName}</option>}
          <Options of={choices.data?.map(each => [each.client_id, clientLabel(each)])} />
        </SelectField>
      )}
      {choices.error && <Failure of={choices} />}
      {isAdding && (
        <ContactModal
          kind="client"
          onSaved={async added => {
            await choices.refetch();
            choose(added);
          }}
          onClose={() => setAdding(false)}
        />
      )}
    </>
  );
}
