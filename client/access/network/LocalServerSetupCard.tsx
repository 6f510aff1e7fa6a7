/*
 * Offers to make this device the server, with its database settings above the button where the
 * desktop app provides them. The button switches the mode and then loads the registration page.
 */
import { Server } from 'lucide-react';
import { beginLocalServerSetup } from '../../shell/start/device.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { notifyAndReload } from './notifyAndReload.ts';
import { ServerDatabaseSettings } from './ServerDatabaseSettings.tsx';

/** Makes this device the shop's server, and leads to the registration of a company there. */
export function LocalServerSetupCard() {
  const { t } = useTexts();
  const create = () => {
    // Has to happen before the reload, which comes a second later: only a newly loaded page reads
    // the server's address.
    beginLocalServerSetup();
    notifyAndReload('/register', t('workNetwork.create.done'), t('workNetwork.create.doneDesc'));
  };
  return (
    <section className="card">
      <h2 className="title with-sign">
        <Server aria-hidden />
        {t('workNetwork.create.title')}
      </h2>
      <p className="note">{t('workNetwork.create.note')}</p>
      <ServerDatabaseSettings />
      <Button onClick={create}>{t('workNetwork.own.createCompany')}</Button>
    </section>
  );
}
