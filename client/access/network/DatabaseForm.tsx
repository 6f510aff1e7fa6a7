/*
 * Edits the database settings of the server through the desktop bridge. Saving is a chain: the
 * settings are stored, the form is reset to what the bridge returned, and the server restarts. A
 * failed save and a failed restart lead to different messages, since only the first leaves the
 * settings unsaved.
 */
import { useMutation } from '@tanstack/react-query';
import { Save } from 'lucide-react';
import { useForm } from 'react-hook-form';
import { toastService } from '../../shell/notifications.ts';
import {
  type ServerDatabaseBridge,
  type ServerDatabaseConfig,
  withTimeout,
} from '../../shell/start/desktopBridge.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { RadioGroup } from '../../shell/ui/Choices.tsx';
import { TextField } from '../../shell/ui/Field.tsx';
import { NumberField } from '../../shell/ui/NumberField.tsx';

const DEFAULT_PORT = 3306;
/**
 * Base for `withoutPassword`, which lays the stored settings over it. Without any settings the
 * form thus starts with SQLite and port 3306.
 */
const EMPTY = { mode: 'sqlite', host: '', port: DEFAULT_PORT, database: '', username: '' } as const;
/** Longer than for other responses: in a new database, the server first creates the tables. */
const RESTART_TIMEOUT_MS = 90_000;

/** Form values of the stored settings. The client neither shows the stored password nor sends it back. */
export const withoutPassword = (config?: ServerDatabaseConfig) => ({ ...EMPTY, ...config, password: '' });

interface DatabaseFormProps {
  bridge: ServerDatabaseBridge;
  /**
   * Must be loaded before the form is mounted, because `useForm` takes its default values only
   * once.
   */
  stored: ServerDatabaseConfig;
}

export function DatabaseForm({ bridge, stored }: DatabaseFormProps) {
  const { t } = useTexts();
  const form = useForm({ defaultValues: stored });
  // `watch` renders the form again on each change, so the MySQL fields appear as soon as that mode
  // is chosen. `hasPassword` has no field of its own and comes from the stored settings.
  const { mode, hasPassword } = form.watch();
  const save = useMutation({
    mutationFn: async (config: ServerDatabaseConfig) => {
      // An input may deliver text. '3307' becomes 3307, while an empty, zero or non-numeric port
      // becomes 3306.
      const port = Number(config.port) || DEFAULT_PORT;
      const saved = withoutPassword(await withTimeout(bridge.save({ ...config, port })));
      // Comes before the restart, so that the form shows the saved state, with the typed password
      // cleared, even if the server does not return.
      form.reset(saved);
      // The settings are saved by now, so a failed restart is not a failed save.
      const isBack = await withTimeout(bridge.restart(), '', RESTART_TIMEOUT_MS).catch(() => false);
      return { isBack, mode: saved.mode };
    },
    // Also reached after a failed restart, with `isBack` false.
    onSuccess: ({ isBack, mode }) => {
      if (isBack) toastService.success(t('workNetwork.database.done'), t(`workNetwork.database.${mode}Done`));
      else toastService.error(t('workNetwork.database.noAnswer'), t('workNetwork.database.noAnswerDesc'));
    },
    // Only a failed save gets here, because the restart catches its own errors. An error without a
    // message gets the general text.
    onError: ({ message }) =>
      toastService.error(t('workNetwork.database.failed'), message || t('workNetwork.database.failedDesc')),
  });
  // Props written after the spread win, which is how the password field replaces `autoComplete`
  // with 'new-password'.
  const field = (name: 'host' | 'port' | 'database' | 'username' | 'password') => ({
    label: t(`workNetwork.database.${name}`),
    autoComplete: 'off',
    ...form.register(name),
  });
  // The disabled fieldset locks all inputs during saving and restarting. Fields hidden in SQLite
  // mode keep their values in the form, so switching to MySQL again brings them back.
  return (
    <fieldset className="boxless" disabled={save.isPending}>
      <div className="whole">
        <RadioGroup
          label={t('workNetwork.database.title')}
          options={[
            { value: 'sqlite', text: t('workNetwork.database.sqlite') },
            { value: 'mysql', text: t('workNetwork.database.mysql') },
          ]}
          value={mode}
          onChoose={chosen => form.setValue('mode', chosen)}
        />
      </div>
      {mode === 'mysql' && (
        <>
          <TextField {...field('host')} isWhole />
          <TextField {...field('database')} />
          <NumberField {...field('port')} placeholder={`${DEFAULT_PORT}`} inputMode="numeric" />
          <TextField {...field('username')} isWhole />
          <TextField
            {...field('password')}
            isWhole
            type="password"
            autoComplete="new-password"
            placeholder={hasPassword ? t('workNetwork.database.storedPassword') : undefined}
          />
        </>
      )}
      <Button
        className="whole"
        icon={Save}
        isBusy={save.isPending}
        onClick={form.handleSubmit(config => save.mutate(config))}
      >
        {t(`workNetwork.database.${save.isPending ? 'saving' : 'save'}`)}
      </Button>
    </fieldset>
  );
}
