import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import { Empty } from '../shell/ui/Signs.tsx';

interface DeadEndProps {
  icon: LucideIcon;
  title: string;
  /** Where it is put right; none for those who may not. */
  way: { to: string; text: string } | false;
  children?: ReactNode;
}

/** Says why nothing can be sold yet, and leads to where that is put right. */
export function DeadEnd({ icon, title, way, children }: DeadEndProps) {
  const action = way && (
    <Link className="button" to={way.to}>
      {way.text}
    </Link>
  );
  return (
    <Empty icon={icon} title={title} action={action}>
      {children}
    </Empty>
  );
}
