/*
 * Loads the database settings through the desktop bridge and hands them to the form. The outer
 * component looks for the bridge, and the inner one, with its query, is mounted only if there is
 * one.
 */
import { useQuery } from '@tanstack/react-query';
import { Database } from 'lucide-react';
import { getDesktopBridge, type ServerDatabaseBridge, withTimeout } from '../../shell/start/desktopBridge.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { FormHead } from '../../shell/ui/FormHead.tsx';
import { LoadingOrFailure } from '../../shell/ui/Signs.tsx';
import { DatabaseForm, withoutPassword } from './DatabaseForm.tsx';

/** Database settings of this machine's server, which only the desktop app can change. */
export function ServerDatabaseSettings() {
  // Undefined outside the desktop app, in which case nothing is rendered.
  const bridge = getDesktopBridge()?.serverDatabase;
  return bridge ? <DatabaseSettings bridge={bridge} /> : null;
}

function DatabaseSettings({ bridge }: { bridge: ServerDatabaseBridge }) {
  const { t } = useTexts();
  // `gcTime: 0` drops the settings when the component unmounts. The next opening then waits for a
  // new read, which matters because the form takes its initial values only once.
  const stored = useQuery({
    queryKey: ['server-database'],
    // Blanks the password before the settings enter the query cache.
    queryFn: async () => withoutPassword(await withTimeout(bridge.get(), t('workNetwork.database.unread'))),
    gcTime: 0,
  });
  return (
    <div className="form form-part tray">
      <FormHead
        title={
          <span className="with-sign">
            <Database aria-hidden />
            {t('workNetwork.database.title')}
          </span>
        }
      />
      {stored.data ? <DatabaseForm bridge={bridge} stored={stored.data} /> : <LoadingOrFailure of={stored} />}
    </div>
  );
}
