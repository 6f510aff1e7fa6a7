import { Eye, type LucideIcon, Pencil, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import type { useRights } from '../session/rights.ts';
import { useTexts } from '../texts/useTexts.ts';
import { type RowAction, RowActions } from '../ui/RowActions.tsx';

interface RecordNameProps {
  id: number;
  name: string;
  /** Stands where the record has no picture of its own. */
  icon: LucideIcon;
  picture?: ReactNode;
  mark?: ReactNode;
}

/** What a record is known by. */
export function RecordName({ id, name, icon: Icon, picture, mark }: RecordNameProps) {
  const { t } = useTexts();
  return (
    <div className="item">
      {picture ?? (
        <span className="picture">
          <Icon aria-hidden />
        </span>
      )}
      <div>
        <strong>{name}</strong>
        <p className="note">
          {mark} {t('fallback.id')}: #{id}
        </p>
      </div>
    </div>
  );
}

export type RecordDeed = 'view' | 'edit' | 'remove';

interface RecordActionsProps {
  rights: ReturnType<typeof useRights>;
  more?: readonly RowAction[] | undefined;
  onChoose: (deed: RecordDeed) => void;
}

/** What the user may do with a record. */
export function RecordActions({ rights, more = [], onChoose }: RecordActionsProps) {
  const { t } = useTexts();
  const action = (icon: LucideIcon, label: string, deed: RecordDeed) => ({
    icon,
    label,
    onChoose: () => onChoose(deed),
  });
  return (
    <RowActions
      actions={[
        action(Eye, t('common.view'), 'view'),
        rights.update && action(Pencil, t('common.edit'), 'edit'),
        ...more,
        rights.delete && action(Trash2, t('common.delete'), 'remove'),
      ]}
    />
  );
}
