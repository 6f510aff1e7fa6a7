/*
 * Adds a visibility toggle to TextField. The caller's props are spread last and override the
 * defaults: a type passed in would leave the toggle without effect on the input.
 */
import { Eye, EyeOff } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { useTexts } from '../shell/texts/useTexts.ts';
import { IconButton } from '../shell/ui/Button.tsx';
import { TextField } from '../shell/ui/Field.tsx';

/** Password input with a button that shows or hides the text. */
export function PasswordField(props: ComponentProps<typeof TextField>) {
  const { t } = useTexts();
  // Each field has its own state and starts hidden.
  const [isShown, setShown] = useState(false);
  return (
    <TextField
      isWhole
      type={isShown ? 'text' : 'password'}
      autoComplete="new-password"
      after={
        <IconButton
          icon={isShown ? EyeOff : Eye}
          label={t(isShown ? 'modals.changePassword.hide' : 'modals.changePassword.show')}
          onClick={() => setShown(!isShown)}
        />
      }
      {...props}
    />
  );
}
