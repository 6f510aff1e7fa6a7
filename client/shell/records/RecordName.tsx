import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTexts } from '../texts/useTexts.ts';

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
