import { EllipsisVertical, type LucideIcon } from 'lucide-react';
import { DropdownMenu as Menu } from 'radix-ui';
import { useTexts } from '../texts/useTexts.ts';
import { IconButton } from './Button.tsx';

export interface RowAction {
  icon: LucideIcon;
  label: string;
  onChoose: () => void;
}

/** What can be done with a row: side by side where there is room, else behind one button. */
export function RowActions({ actions }: { actions: readonly (RowAction | false)[] }) {
  const { t } = useTexts();
  const offered = actions.filter(action => action !== false);
  return (
    <>
      <span className="wide-only">
        {offered.map(({ icon, label, onChoose }) => (
          <IconButton key={label} icon={icon} label={label} onClick={onChoose} />
        ))}
      </span>
      <Menu.Root>
        <Menu.Trigger asChild>
          <IconButton className="narrow-only" icon={EllipsisVertical} label={t('common.actions')} />
        </Menu.Trigger>
        <Menu.Portal>
          <Menu.Content className="menu" align="end">
            {offered.map(({ icon: Icon, label, onChoose }) => (
              <Menu.Item key={label} className="button quiet" onSelect={onChoose}>
                <Icon aria-hidden />
                {label}
              </Menu.Item>
            ))}
          </Menu.Content>
        </Menu.Portal>
      </Menu.Root>
    </>
  );
}
