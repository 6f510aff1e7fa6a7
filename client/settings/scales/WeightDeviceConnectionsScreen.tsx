import { FlaskConical, Gauge, Pencil, Scale as ScaleIcon, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useOutboxMutation } from '../../shell/outbox/useOutboxMutation.ts';
import { useRights } from '../../shell/session/rights.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import { type Column, DataTable } from '../../shell/ui/DataTable.tsx';
import { Figures } from '../../shell/ui/Figures.tsx';
import { AddButton, ResponsiveButton } from '../../shell/ui/ResponsiveButton.tsx';
import { RowActions } from '../../shell/ui/RowActions.tsx';
import { Empty, Notice } from '../../shell/ui/Signs.tsx';
import { ScaleModal } from './ScaleModal.tsx';
import { NEW_SCALE, SCALE_TYPES, type Scale, scaleOf } from './scaleForm.ts';
import { SCALES, useScales, useScaleTest, useWeightUnits } from './scales.ts';
import { useScaleColumns } from './useScaleColumns.tsx';
import '../settings.css';

/** Scales for products sold by weight. */
export default function WeightDeviceConnectionsScreen() {
  const { t } = useTexts();
  const scales = useScales();
  const columns = useScaleColumns();
  const test = useScaleTest();
  const mayChange = useRights('settings.additionalSettings').update;
  const [open, setOpen] = useState<{ id?: number }>();
  const removal = useOutboxMutation({
    change: ({ connection_id }: Scale) => ({ method: 'DELETE', path: `${SCALES}/${connection_id}` }),
    title: ({ name }) => `${t('common.delete')}: ${name}`,
    done: t('scales.removed'),
    failed: t('scales.notRemoved'),
  });
  const actions: Column<Scale> = {
    title: t('common.actions'),
    place: 'row-actions',
    cell: scale => (
      <RowActions
        actions={[
          {
            icon: Gauge,
            label: t('scales.test'),
            isDisabled: test.isBusy,
            onChoose: () => test.run(scale.connection_id),
          },
          mayChange && {
            icon: Pencil,
            label: t('common.edit'),
            onChoose: () => setOpen({ id: scale.connection_id }),
          },
          mayChange && {
            icon: Trash2,
            label: t('common.delete'),
            isDisabled: removal.isPending,
            onChoose: () => removal.mutate(scale),
          },
        ]}
      />
    ),
  };
  const addButton = mayChange && <AddButton label={t('scales.add')} onClick={() => setOpen({})} />;

  return (
    <>
      <ScaleFigures scales={scales.data} hasFailed={scales.isError} />
      <section className="card">
        <CardHead title={t('scales.title')} note={t('scales.note')} hasSpareNote>
          {mayChange && <TestScaleButton isFirst={scales.data?.length === 0} />}
          {addButton}
        </CardHead>
        <div className="card-body stack">
          <Notice tone="brand" icon={ScaleIcon}>
            <strong>{t('scales.withoutHardware')}</strong>
            <p>{t('scales.withoutHardwareNote')}</p>
          </Notice>
        </div>
        <DataTable
          query={scales}
          columns={[...columns, actions]}
          keyOf={({ connection_id }) => connection_id}
          empty={
            <Empty icon={ScaleIcon} title={t('scales.empty')} action={addButton}>
              {t('scales.emptyNote')}
            </Empty>
          }
        />
      </section>
      {open && <ScaleModal id={open.id} onClose={() => setOpen(undefined)} />}
    </>
  );
}

function ScaleFigures({ scales, hasFailed }: { scales: Scale[] | undefined; hasFailed: boolean }) {
  const { t } = useTexts();
  const count = (isCounted: (scale: Scale) => boolean) => scales?.filter(isCounted).length;
  return (
    <Figures
      hasFailed={hasFailed}
      figures={[
        { label: t('scales.counts.active'), value: count(({ is_active }) => is_active) },
        ...SCALE_TYPES.map(type => ({
          label: t(`scales.counts.${type}`),
          value: count(({ device_type }) => device_type === type),
        })),
      ]}
    />
  );
}

/** Adds a simulated scale, for trying out the scale functions without hardware. */
function TestScaleButton({ isFirst }: { isFirst: boolean }) {
  const { t } = useTexts();
  const units = useWeightUnits();
  const unit = units.data?.find(({ symbol }) => symbol.toLowerCase() === 'kg') ?? units.data?.[0];
  const testScale = scaleOf({
    ...NEW_SCALE,
    name: t('scales.testName'),
    device_type: 'mock',
    unit_id: String(unit?.unit_id ?? ''),
    config: { ...NEW_SCALE.config, value: '1.25', drift: '0.02', timeout_ms: '500' },
    is_default: isFirst,
  });
  const adding = useOutboxMutation({
    change: (body: object) => ({ method: 'POST', path: SCALES, body }),
    title: t('scales.addTest'),
    done: t('scales.testAdded'),
    doneNote: t('scales.testAddedNote'),
    failed: t('scales.testNotAdded'),
  });
  return (
    <ResponsiveButton
      icon={FlaskConical}
      label={t('scales.addTest')}
      isBusy={adding.isPending}
      disabled={units.isPending}
      onClick={() => adding.mutate(testScale)}
    />
  );
}
