import { LoaderCircle, type LucideIcon } from 'lucide-react';
import { type ComponentProps, createContext, useContext } from 'react';
import { classes, type Tone } from './classes.ts';
import './button.css';

/** Id of the element that describes the buttons below, such as the name of their row. */
export const ButtonDescription = createContext<string | undefined>(undefined);

interface ButtonProps extends ComponentProps<'button'> {
  /** Primary is the next step; a screen has one such button. */
  kind?: 'primary' | 'soft' | 'quiet';
  tone?: Tone;
  icon?: LucideIcon;
  /** True while the action of the button runs. */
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
      aria-describedby={useContext(ButtonDescription)}
      {...more}
    >
      {Icon && <Icon aria-hidden className={classes(isBusy && 'spinner')} />}
      {children}
    </button>
  );
}

interface IconButtonProps extends Omit<ButtonProps, 'children'> {
  icon: LucideIcon;
  /** Name of the action, as tooltip and for screen readers. */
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
