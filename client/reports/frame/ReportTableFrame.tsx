import { ArrowLeft, FileSpreadsheet, Package } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { Link } from 'react-router';
import type { List } from '../../shell/records/lists.ts';
import { usePermissions } from '../../shell/session/permissions.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { DataTable } from '../../shell/ui/DataTable.tsx';
import { ListCard } from '../../shell/ui/ListCard.tsx';
import { ResponsiveButton } from '../../shell/ui/ResponsiveButton.tsx';
import { Empty } from '../../shell/ui/Signs.tsx';
import { HorizontalScroll } from './HorizontalScroll.tsx';
import { REPORTS, type ReportName } from './reports.ts';
import '../reports.css';

interface ReportTableFrameProps<Row> extends Omit<ComponentProps<typeof DataTable<Row>>, 'empty'> {
  name: ReportName;
  list: List<Row>;
  tools: ReactNode;
  /** Totals of the rows in one line. */
  summary: string;
  isExporting?: boolean;
  onExport: () => void;
}

/** Table of a report, with a button to export it. */
export function ReportTableFrame<Row>(props: ReportTableFrameProps<Row>) {
  const { name, list, tools, summary, isExporting = false, onExport, ...table } = props;
  const { t } = useTexts();
  const { hasPermission } = usePermissions();
  const { title, note, empty, emptyNote } = REPORTS[name];
  const isEmpty = !table.query.data?.length;
  return (
    <ListCard
      title={t(title)}
      note={
        <>
          {t(note)} {!isEmpty && <strong>{summary}</strong>}
        </>
      }
      noun="records"
      list={list}
      tools={tools}
      action={
        <>
          {hasPermission('reports', 'export') && (
            <ResponsiveButton
              icon={FileSpreadsheet}
              label={t('reports.exportToExcel')}
              disabled={isEmpty}
              isBusy={isExporting}
              onClick={onExport}
            />
          )}
          <Link className="button" to="/reports" aria-label={t('reports.back')}>
            <ArrowLeft aria-hidden />
            <span className="word">{t('reports.back')}</span>
          </Link>
        </>
      }
    >
      <HorizontalScroll label={t(title)}>
        <DataTable
          {...table}
          empty={
            <Empty icon={Package} title={t(empty)}>
              {t(emptyNote)}
            </Empty>
          }
        />
      </HorizontalScroll>
    </ListCard>
  );
}
