import { Settings2 } from 'lucide-react';
import { Popover } from 'radix-ui';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';
import { Checkbox } from '../../shell/ui/Choices.tsx';
import { CLOSE_COLUMNS, type CloseColumn, isRequiredColumn } from './registerSessionForm.ts';
import '../../shell/ui/menu.css';

interface CloseColumnSettingsProps {
  visible: readonly CloseColumn[];
  onChange: (visible: readonly CloseColumn[]) => void;
}

/** Menu with the columns of the closing table. The choice is stored on the device. */
export function CloseColumnSettings({ visible, onChange }: CloseColumnSettingsProps) {
  const { t } = useTexts();
  const toggle = (column: CloseColumn) =>
    onChange(CLOSE_COLUMNS.filter(each => visible.includes(each) !== (each === column)));
  return (
    <Popover.Root>
      <Popover.Trigger asChild>
        <Button kind="quiet" icon={Settings2}>
          {t('register.settings')}
        </Button>
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Content className="menu close-columns" align="end" aria-label={t('register.visibleColumns')}>
          <h3>{t('register.visibleColumns')}</h3>
          <p className="note">{t('register.visibleColumnsNote')}</p>
          {CLOSE_COLUMNS.map(column => (
            <Checkbox
              key={column}
              label={t(`register.columns.${column}`)}
              checked={visible.includes(column)}
              disabled={isRequiredColumn(column)}
              onChange={() => toggle(column)}
            />
          ))}
          <div>
            <Button kind="quiet" onClick={() => onChange(CLOSE_COLUMNS)}>
              {t('register.reset')}
            </Button>
            <Popover.Close asChild>
              <Button kind="soft">{t('register.done')}</Button>
            </Popover.Close>
          </div>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}
