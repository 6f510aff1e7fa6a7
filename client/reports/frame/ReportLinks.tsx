import { ArrowLeft, FileSpreadsheet } from 'lucide-react';
import { Link } from 'react-router';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { Button } from '../../shell/ui/Button.tsx';

interface ReportActionsProps {
  isEmpty: boolean;
  isBusy?: boolean;
  onExport: () => void;
}

/** What can be done with the table of a report. */
export function ReportActions({ isEmpty, isBusy = false, onExport }: ReportActionsProps) {
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  const label = t('reports.exportToExcel');
  return (
    <>
      {hasPermission('reports', 'export') && (
        <Button
          icon={FileSpreadsheet}
          aria-label={label}
          disabled={isEmpty}
          isBusy={isBusy}
          onClick={onExport}
        >
          <span className="word">{label}</span>
        </Button>
      )}
      <Link className="button" to="/reports" aria-label={t('reports.back')}>
        <ArrowLeft aria-hidden />
        <span className="word">{t('reports.back')}</span>
      </Link>
    </>
  );
}
