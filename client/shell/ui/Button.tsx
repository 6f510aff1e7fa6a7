import { LoaderCircle, type LucideIcon } from 'lucide-react';
import type { ComponentProps } from 'react';
import { classes, type Tone } from './classes.ts';
import './button.css';

interface ButtonProps extends ComponentProps<'button'> {
  /** The primary one is the next step; a screen has one. */
  kind?: 'primary' | 'soft' | 'quiet';
  tone?: Tone;
  icon?: LucideIcon;
  /** What the button started is under way. */
  isBusy?: boolean;
}

export function Button({ kind, tone, icon, isBusy, className, children, disabled, ...more }: ButtonProps) {
  const Icon = isBusy ? LoaderCircle : icon;
  return (
    <button
      type="button"
      className={classes('button', kind, tone, className)}
      disabled={disabled || isBusy}
      aria-busy={isBusy}
      {...more}
    >
      {Icon && <Icon aria-hidden className={classes(isBusy && 'spinner')} />}
      {children}
    </button>
  );
}

interface IconButtonProps extends Omit<ButtonProps, 'children'> {
  icon: LucideIcon;
  /** What the icon means, for those who cannot see it or do not know it. */
  label: string;
}

export function IconButton({ label, kind = 'quiet', className, ...more }: IconButtonProps) {
  return (
    <Button
      kind={kind}
      className={classes('only-icon', className)}
      aria-label={label}
      title={label}
      {...more}
    />
  );
}
