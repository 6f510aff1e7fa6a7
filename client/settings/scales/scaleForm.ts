import type { listConnections } from '../../../server/services/catalog/weightDeviceConnectionService.ts';
import type { Answer } from '../../shell/records/served.ts';

/** A way to a scale: over the network, on a serial port, or to one that is not there. */
export type Scale = Answer<typeof listConnections>[number];
export type ScaleType = Scale['device_type'];

export const SCALE_TYPES: readonly ScaleType[] = ['socket', 'serial', 'mock'];

/** What the form holds, with the settings of every type: changing the type loses nothing. */
export const NEW_SCALE = {
  name: '',
  device_type: 'socket' as ScaleType,
  unit_id: '',
  config: {
    host: '127.0.0.1',
    port: '4567',
    timeout_ms: '2500',
    port_path: 'COM3',
    baud_rate: '9600',
    data_bits: '8',
    parity: 'none',
    stop_bits: '1',
    delimiter: '\\n',
    value: '1,25',
    drift: '0',
  },
  parser_mode: 'number' as Scale['parser_mode'],
  parser_regex: '',
  is_active: true,
  is_default: false,
};

export type ScaleValues = typeof NEW_SCALE;

const writeSetting = (value: unknown) =>
  typeof value === 'number' ? String(value).replace('.', ',') : String(value ?? '');

export const valuesOf = (scale: Scale): ScaleValues => ({
  name: scale.name,
  device_type: scale.device_type,
  unit_id: String(scale.unit_id ?? ''),
  config: {
    ...NEW_SCALE.config,
    ...Object.fromEntries(Object.entries(scale.config).map(([name, value]) => [name, writeSetting(value)])),
  },
  parser_mode: scale.parser_mode,
  parser_regex: scale.parser_regex ?? '',
  is_active: scale.is_active,
  is_default: scale.is_default,
});

/** Each setting with the number that an unreadable text stands for; the others are texts. */
const SETTINGS = {
  socket: { host: '', port: 4567, timeout_ms: 2500 },
  serial: {
    port_path: '',
    baud_rate: 9600,
    data_bits: 8,
    parity: '',
    stop_bits: 1,
    delimiter: '',
    timeout_ms: 2500,
  },
  mock: { value: 1, drift: 0, timeout_ms: 2500 },
};

function parseNumberOr(text: string, fallback: number): number {
  const number = Number(text.replace(',', '.'));
  return Number.isFinite(number) ? number : fallback;
}

/** What the server stores: of the settings only those of the chosen type. */
export function scaleOf({ config, ...values }: ScaleValues) {
  const settings = Object.entries(SETTINGS[values.device_type]).map(([name, fallback]) => {
    const typed = config[name as keyof typeof config];
    return [name, typeof fallback === 'number' ? parseNumberOr(typed, fallback) : typed.trim()];
  });
  return {
    ...values,
    name: values.name.trim(),
    unit_id: Number(values.unit_id) || null,
    parser_regex: values.parser_mode === 'regex' ? values.parser_regex.trim() : '',
    config: Object.fromEntries(settings),
  };
}
