/*
 * Lets a company store its API key for the language model and shows the ending of the one already
 * stored. A query reads the company's settings along with the name under which the key is filed,
 * and the form looks up the stored entry by that name. Saving goes through the outbox mutation as
 * one bulk change. The typed key lives only in local state and is never filled from the server's
 * answer.
 */
import { useState } from 'react';
import { PasswordField } from '../access/PasswordField.tsx';
import { toastService } from '../shell/notifications.ts';
import { useOutboxMutation } from '../shell/outbox/useOutboxMutation.ts';
import { useApiQuery } from '../shell/records/useApiQuery.ts';
import { useSession } from '../shell/session/session.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Button } from '../shell/ui/Button.tsx';
import { CardHead } from '../shell/ui/CardHead.tsx';
import { TextField } from '../shell/ui/Field.tsx';
import { Form } from '../shell/ui/Form.tsx';
import { PermissionFieldset } from '../shell/ui/PermissionFieldset.tsx';
import { LoadingOrFailure } from '../shell/ui/Signs.tsx';

/**
 * Answer of the settings query: the stored name and value pairs, plus a description of the keys
 * that can be set.
 */
interface Settings {
  settings: { setting_key: string; setting_value: string | null }[];
  /**
   * KEY_NAME matches a setting_key in the list above, and KEY_LABEL is the label of the input.
   * Without OPEN_AI the tab shows no key input.
   */
  keys: { OPEN_AI?: { KEY_NAME: string; KEY_LABEL: string } };
}

/** API key of the language model. After saving, only its last characters are shown. */
export function LanguageModelTab() {
  const { t } = useTexts();
  const company = useSession()?.user.company_id;
  const [key, setKey] = useState('');
  const settings = useApiQuery<Settings>(`/settings?company_id=${company}`);
  // Sends the whole array in one PUT, so the key and the choice of model travel together.
  const saving = useOutboxMutation({
    change: (settings: object[]) => ({
      method: 'PUT',
      path: `/settings/bulk/${company}`,
      body: { settings },
      isSecret: true,
    }),
    title: t('organizationSettings.additionalSettingsTitle'),
    done: t('common.success'),
    doneNote: t('organizationSettings.additionalSettingsSaved'),
    failed: t('organizationSettings.apiKeySaveFailed'),
    // Empties the input, so pressing save again without typing ends at the required-key message
    // instead of sending the old key once more.
    onDone: () => setKey(''),
  });
  const save = () => {
    // Blank input stops here: "   " trims to an empty string, so a toast appears and no request is
    // made.
    if (!key.trim()) {
      return toastService.error(t('common.validationError'), t('organizationSettings.apiKeyRequired'));
    }
    saving.mutate([
      { setting_key: 'open_ai_api_key', setting_value: key },
      { setting_key: 'selected_ai_model', setting_value: 'openai' },
    ]);
  };
  // Undefined while the query has no data, and also when the server describes no OpenAI key.
  const field = settings.data?.keys.OPEN_AI;
  // While field is undefined this compares each setting_key with undefined and finds nothing, so
  // no separate guard is needed.
  const stored = settings.data?.settings.find(({ setting_key }) => setting_key === field?.KEY_NAME);
  // Missing, null or empty means that no key is stored, and the note under the input then holds
  // only the security text.
  const end = stored?.setting_value;
  const note = t('organizationSettings.apiKeySecurityNote');
  return (
    <Form className="card" saving={saving} onSubmit={save}>
      <CardHead title={t('organizationSettings.additionalSettingsTitle')}>
        <PermissionFieldset resource="settings.additionalSettings">
          <Button kind="primary" type="submit" isBusy={saving.isPending} disabled={!settings.data}>
            {t(saving.isPending ? 'organizationSettings.saving' : 'organizationSettings.saveChanges')}
          </Button>
        </PermissionFieldset>
      </CardHead>
      <div className="card-body stack">
        {!settings.data && <LoadingOrFailure of={settings} />}
        {settings.data && (
          <TextField
            label={t('organizationSettings.aiProviderLabel')}
            note={t('organizationSettings.aiProviderDescription')}
            value="OpenAI"
            readOnly
            disabled
          />
        )}
        {field && (
          <PermissionFieldset resource="settings.additionalSettings">
            <PasswordField
              label={field.KEY_LABEL}
              note={end ? `${t('organizationSettings.storedApiKey', { end })} ${note}` : note}
              placeholder={t('organizationSettings.openaiApiKeyPlaceholder')}
              autoComplete="off"
              value={key}
              onChange={event => setKey(event.target.value)}
            />
          </PermissionFieldset>
        )}
      </div>
    </Form>
  );
}
