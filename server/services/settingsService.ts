import { HttpError, ModelValidationError } from '../lib/errors.ts';
import type { RecordOf } from '../lib/model/types.ts';
import { Setting } from '../model/setting.ts';
import { SETTINGS_KEYS } from '../utils/constants.ts';
import {
  decryptCredential,
  encryptCredential,
  isMaskedCredential,
  maskCredential,
} from '../utils/credentials.ts';
import { requireFound } from './companyRecords.ts';

type SettingRecord = RecordOf<typeof Setting>;

/** All settings of a company. */
export async function getSettingsByCompany(companyId: number) {
  const settings = await Setting.findAll({ where: { company_id: companyId }, order: { setting_key: 'asc' } });
  return settings.map(withPlainValue);
}

/** The setting, with credentials decrypted. The key is not case-sensitive. */
export async function getSetting(companyId: number, key: unknown) {
  const where = { company_id: companyId, setting_key: readSettingKey(key) };
  const setting = await Setting.findOne({ where });
  return setting && withPlainValue(setting);
}

export async function requireSetting(companyId: number, key: unknown) {
  return requireFound(await getSetting(companyId, key), 'Setting not found');
}

/** Creates or changes a setting. Without a value, an existing one keeps its value. */
export async function saveSetting(companyId: number, key: unknown, value?: string | null) {
  const setting_key = readSettingKey(key);
  const setting_value = isCredential(setting_key) && value ? encryptedValueOf(String(value)) : value;
  await Setting.upsert({ company_id: companyId, setting_key, setting_value });
  return requireSetting(companyId, key);
}

function readSettingKey(key: unknown): string {
  if (typeof key === 'string') return key.toLowerCase();
  throw new HttpError(400, 'Setting key must be a non-empty string');
}

/**
 * Saves settings one after another. The first refused one stops this and is returned as `refusal`; those before it stay
 * saved.
 */
export async function bulkUpdateSettings(
  companyId: number,
  entries: ({ setting_key?: unknown; setting_value?: string | null } | null)[],
) {
  const settings: SettingRecord[] = [];
  try {
    for (const entry of entries) {
      const { setting_key, setting_value } = entry ?? {};
      if (!setting_key) throw new HttpError(400, 'Setting key is required for all settings');
      settings.push(await saveSetting(companyId, setting_key, setting_value));
    }
  } catch (error) {
    if (error instanceof HttpError || error instanceof ModelValidationError)
      return { settings, refusal: error };
    throw error;
  }
  return { settings };
}

const LEAST_SHOWN_LENGTH = 12;

/** The setting for responses, with credentials masked except for the last characters. */
export function maskedSetting(setting: SettingRecord) {
  const { setting_key, setting_value } = setting;
  if (!isCredential(setting_key) || !setting_value) return setting;
  return { ...setting.toJSON(), setting_value: maskCredential(setting_value, LEAST_SHOWN_LENGTH) };
}

function encryptedValueOf(value: string) {
  return isMaskedCredential(value) ? undefined : encryptCredential(value);
}

function withPlainValue(setting: SettingRecord) {
  const { setting_key, setting_value } = setting;
  if (isCredential(setting_key) && setting_value) setting.setting_value = decryptCredential(setting_value);
  return setting;
}

function isCredential(key: string) {
  return key === SETTINGS_KEYS.OPEN_AI.KEY_NAME;
}
