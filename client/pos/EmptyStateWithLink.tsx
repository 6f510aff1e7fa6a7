import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import type { TextKey } from '../shell/texts/translator.ts';
import { useTexts } from '../shell/texts/useTexts.ts';
import { Empty } from '../shell/ui/Signs.tsx';

interface EmptyStateWithLinkProps {
  icon: LucideIcon;
  title: TextKey;
  note?: TextKey;
  /** Replaces the note. */
  children?: ReactNode;
  /** Leads to the screen that solves it; false if the user has no access there. */
  link: { to: string; text: TextKey } | false;
}

/** Empty state that says why nothing can be sold yet, with a link to the screen that solves it. */
export function EmptyStateWithLink({ icon, title, note, children, link }: EmptyStateWithLinkProps) {
  const { t } = useTexts();
  const action = link && (
    <Link className="button" to={link.to}>
      {t(link.text)}
    </Link>
  );
  return (
    <Empty icon={icon} title={t(title)} action={action}>
      {children ?? (note && t(note))}
    </Empty>
  );
}
