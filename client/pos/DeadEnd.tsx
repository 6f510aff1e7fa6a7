import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import type { TextKey } from '../shell/texts/translator.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Empty } from '../shell/ui/Signs.tsx';

interface DeadEndProps {
  icon: LucideIcon;
  title: TextKey;
  note?: TextKey;
  /** Stands in place of the note. */
  children?: ReactNode;
  /** Where it is put right; none for those who may not. */
  way: { to: string; text: TextKey } | false;
}

/** Says why nothing can be sold yet, and leads to where that is put right. */
export function DeadEnd({ icon, title, note, children, way }: DeadEndProps) {
  const { t } = useTexts();
  const action = way && (
    <Link className="button" to={way.to}>
      {t(way.text)}
    </Link>
  );
  return (
    <Empty icon={icon} title={t(title)} action={action}>
      {children ?? (note && t(note))}
    </Empty>
  );
}
