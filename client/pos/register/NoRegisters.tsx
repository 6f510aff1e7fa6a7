import { Link } from 'react-router';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Notice } from '../../shell/ui/Signs.tsx';

/** Why a terminal cannot be opened that has nowhere to put money. */
export function NoRegisters() {
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  return (
    <Notice tone="warn">
      <div className="marks">
        {t('register.none')}
        {hasPermission('posTerminals', 'update') && (
          <Link className="button" to="/pos-terminals">
            {t('sale.terminals')}
          </Link>
        )}
      </div>
    </Notice>
  );
}
