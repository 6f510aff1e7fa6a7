import { FlaskConical, Usb, Wifi } from 'lucide-react';
import { useTexts } from '../../shell/texts/useTexts.ts';
import type { Column } from '../../shell/ui/DataTable.tsx';
import { Badge } from '../../shell/ui/Signs.tsx';
import type { Scale } from './scaleForm.ts';
import { writeWeight } from './scales.ts';

const ICONS = { socket: Wifi, serial: Usb, mock: FlaskConical };

/** Columns of the list of scales. */
export function useScaleColumns(): Column<Scale>[] {
  const { t } = useTexts();
  const placeOf = ({ device_type, config }: Scale) => {
    if (device_type === 'socket') return `${config.host}:${config.port}`;
    if (device_type === 'serial') return `${config.port_path} @ ${config.baud_rate}`;
    return t('scales.baseValueOf', { value: writeWeight(Number(config.value), undefined) });
  };
  return [
    {
      title: t('scales.connector'),
      place: 'item-cell',
      cell: scale => {
        const Icon = ICONS[scale.device_type];
        return (
          <div className="item with-sign">
            <span className="picture">
              <Icon aria-hidden />
            </span>
            <div>
              <strong>{scale.name}</strong>
              <p className="note">{placeOf(scale)}</p>
            </div>
          </div>
        );
      },
    },
    {
      title: t('scales.type'),
      cell: ({ device_type }) => <Badge>{t(`scales.types.${device_type}`)}</Badge>,
    },
    {
      title: t('scales.unit'),
      cell: ({ unit }) => (unit ? `${unit.name} (${unit.symbol})` : t('scales.noUnit')),
    },
    {
      title: t('scales.lastReading'),
      place: 'figure',
      isAmount: true,
      cell: ({ last_value, unit }) =>
        last_value === null ? t('scales.noReading') : writeWeight(last_value, unit),
    },
    {
      title: t('common.status'),
      place: 'detail',
      cell: ({ is_active, is_default }) => (
        <>
          <Badge tone={is_active ? 'good' : 'bad'}>
            {t(is_active ? 'scales.active' : 'scales.inactive')}
          </Badge>{' '}
          {is_default && <Badge tone="brand">{t('scales.main')}</Badge>}
        </>
      ),
    },
  ];
}
