import { boolean, dateTime, integer, longText, quantity, text } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';

// The first value of each list is the default.
export const DEVICE_TYPES = ['socket', 'serial', 'mock'] as const;
export const PARSER_MODES = ['number', 'regex'] as const;

/** A weighing scale: its connection, the parser for its output, and the last value read. */
export const WeightDeviceConnection = defineModel('WeightDeviceConnection', {
  table: 'weight_device_connections',
  key: 'connection_id',
  columns: {
    company_id: integer().references('Company'),
    name: text(120),
    device_type: text(30)
      .only(...DEVICE_TYPES)
      .default('socket'),
    unit_id: integer().nullable().references('MeasurementUnit'),
    /** JSON text, whose members depend on `device_type`. */
    config_json: longText().default('{}'),
    parser_mode: text(30)
      .only(...PARSER_MODES)
      .default('number'),
    parser_regex: text(240).nullable(),
    is_active: boolean().default(true),
    is_default: boolean().default(false),
    last_value: quantity().nullable(),
    last_raw: longText().nullable(),
    last_read_at: dateTime().nullable(),
  },
  indexes: [['company_id'], ['company_id', 'device_type'], ['company_id', 'is_default']],
});
