/*
 * Turns an unchecked connection form into the column values stored for a scale, and throws a 400
 * error at the first value it cannot accept. Name, type and parser are settled first, because the
 * type selects the entry of `deviceSettings` that normalizes `config` before it becomes JSON. An
 * update arrives here already merged with the stored values, so a field absent from both gets the
 * same default as in a new connection.
 */
import { HttpError } from '../../lib/errors.ts';
import type { FormColumns } from '../../lib/model/types.ts';
import {
  DEVICE_TYPES,
  PARSER_MODES,
  type WeightDeviceConnection,
} from '../../model/catalog/weightDeviceConnection.ts';
import { type JsonRecord, readFlag, readText } from '../../utils/input.ts';
import { type DeviceConfig, deviceSettings } from './weightDevices.ts';
import { readDecimalComma } from './weightParser.ts';

/** Form fields of a connection. */
export interface ConnectionForm extends JsonRecord {
  config?: DeviceConfig | null;
}

const MAX_NAME_LENGTH = 120;

/** Reads and checks the columns of a connection, but not whether the unit exists. */
export function readForm(form: ConnectionForm) {
  const name = readText(form.name)?.trim() ?? '';
  if (!name || name.length > MAX_NAME_LENGTH) {
    throw new HttpError(400, `Connection name is required and must be ${MAX_NAME_LENGTH} characters or less`);
  }
  const device_type = readEnumValue(form.device_type, DEVICE_TYPES, 'Invalid connector type');
  const parser_mode = readEnumValue(form.parser_mode, PARSER_MODES, 'Invalid parser mode');
  // Blank text becomes null, so a pattern of spaces counts as missing in the next check. A pattern
  // is kept and checked in other parser modes too, although `extractNumber` applies it only in
  // regex mode.
  const parser_regex = readText(form.parser_regex)?.trim() || null;
  if (parser_mode === 'regex' && !parser_regex) {
    throw new HttpError(400, 'A parser regex is required when parser mode is regex');
  }
  if (parser_regex && !isPattern(parser_regex)) throw new HttpError(400, 'Parser regex is invalid');
  return {
    name,
    device_type,
    unit_id: readDecimalComma(form.unit_id) ?? null,
    config_json: JSON.stringify(deviceSettings[device_type](form.config ?? {})),
    parser_mode,
    parser_regex,
    is_active: readFlag(form.is_active, true),
    is_default: readFlag(form.is_default, false),
  } satisfies FormColumns<typeof WeightDeviceConnection, 'last_value' | 'last_raw' | 'last_read_at'>;
}

function readEnumValue<Word extends string>(
  value: unknown,
  words: readonly [Word, ...Word[]],
  refusal: string,
): Word {
  // A missing or blank value selects the first word of the list, so reordering the list changes
  // the default. Case and outer spaces do not matter: " Mock " is read as "mock".
  const given = readText(value)?.trim().toLowerCase() || words[0];
  const word = words.find(each => each === given);
  if (!word) throw new HttpError(400, refusal);
  return word;
}

const MAX_PATTERN_LENGTH = 240;

function isPattern(text: string): boolean {
  try {
    // The constructor throws on invalid syntax, which the catch turns into false. Compiling says
    // nothing about how long a search takes; `matchPattern` limits that when a weight is read.
    return text.length <= MAX_PATTERN_LENGTH && Boolean(new RegExp(text));
  } catch {
    return false;
  }
}
