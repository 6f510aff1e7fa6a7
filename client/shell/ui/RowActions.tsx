import { EllipsisVertical, type LucideIcon } from 'lucide-react';
import { DropdownMenu as Menu } from 'radix-ui';
import { useRef } from 'react';
import { useTexts } from '../texts/useTexts.ts';
import { IconButton } from './Button.tsx';
import './menu.css';

export interface RowAction {
  icon: LucideIcon;
  label: string;
  /** It belongs to the row, but not now. */
  isDisabled?: boolean;
  onChoose: () => void;
}

/** What can be done with a row: side by side where there is room, else behind one button. */
export function RowActions({ actions }: { actions: readonly (RowAction | false)[] }) {
  const { t } = useTexts();
  const offered = actions.filter(action => action !== false);
  const chosen = useRef<RowAction>(undefined);
  // A dialog gives the focus back to what had it, so the menu is gone before one opens.
  const actOnceClosed = () => {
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
          <Menu.Content className="menu" align="end" onCloseAutoFocus={actOnceClosed}>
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
