import { EllipsisVertical, type LucideIcon } from 'lucide-react';
import { DropdownMenu as Menu } from 'radix-ui';
import { useRef } from 'react';
import { useTexts } from '../texts/useTexts.ts';
import { IconButton } from './Button.tsx';
import './menu.css';

export interface RowAction {
  icon: LucideIcon;
  label: string;
  /** True if the action is currently not possible. */
  isDisabled?: boolean;
  onChoose: () => void;
}

/** Actions of a row: buttons side by side, or a menu in narrow windows. */
export function RowActions({ actions }: { actions: readonly (RowAction | false)[] }) {
  const { t } = useTexts();
  const offered = actions.filter(action => action !== false);
  const chosen = useRef<RowAction>(undefined);
  // Runs after the menu was closed: a dialog returns the focus to the element that had it, which must still exist.
  const runChosenAction = () => {
    chosen.current?.onChoose();
    chosen.current = undefined;
  };
  if (offered.length === 0) return null;
  return (
    <>
      <span className="wide-only">
        {offered.map(({ icon, label, isDisabled, onChoose }) => (
          <IconButton key={label} icon={icon} label={label} disabled={isDisabled} onClick={onChoose} />
        ))}
      </span>
      <Menu.Root>
        <Menu.Trigger asChild>
          <IconButton className="narrow-only" icon={EllipsisVertical} label={t('common.actions')} />
        </Menu.Trigger>
        <Menu.Portal>
          <Menu.Content className="menu" align="end" onCloseAutoFocus={runChosenAction}>
            {offered.map(action => (
              <Menu.Item
                key={action.label}
                className="button quiet"
                disabled={action.isDisabled === true}
                onSelect={() => {
                  chosen.current = action;
                }}
              >
                <action.icon aria-hidden />
                {action.label}
              </Menu.Item>
            ))}
          </Menu.Content>
        </Menu.Portal>
      </Menu.Root>
    </>
  );
}
