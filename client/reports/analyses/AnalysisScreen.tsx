import { ArrowLeft, PackageSearch, Unplug } from 'lucide-react';
import { Link } from 'react-router';
import { useList } from '../../shell/records/lists.ts';
import { useDate } from '../../shell/session/companySettings.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { type Column, DataTable } from '../../shell/ui/DataTable.tsx';
import { type Figure, Figures } from '../../shell/ui/Figures.tsx';
import { ListCard, type Noun, SearchBox } from '../../shell/ui/ListCard.tsx';
import { Empty, Failure } from '../../shell/ui/Signs.tsx';
import { plainText } from '../../shell/values/plainText.ts';
import { AiPreparingSplash } from './AiPreparingSplash.tsx';
import { ApiKeyErrorPanel } from './ApiKeyErrorPanel.tsx';
import { type AnalysisReading, troubleOf, useAnalysis } from './useAnalysis.ts';
import './analyses.css';

interface AnalysisScreenProps<Result, Row extends object> {
  path: string;
  texts: {
    title: string;
    /** What is being prepared. */
    preparing: string;
    search: string;
    noun: Noun;
    /** What it means when the analysis has found nothing. */
    empty: string;
  };
  figuresOf: (result: Result) => readonly Figure[];
  rowsOf: (result: Result) => readonly Row[];
  keyOf: (row: Row) => string | number;
  /** The texts of a row in which the search looks. */
  searchedIn: (row: Row) => readonly (string | null)[];
  columns: readonly Column<Row>[];
}

/** Making texts plain takes longer than looking into them, and a shop can have thousands of products. */
const plainTexts = new WeakMap<object, string>();

function plainTextOf<Row extends object>(row: Row, textsOf: (row: Row) => readonly (string | null)[]) {
  const text = plainTexts.get(row) ?? plainText(textsOf(row).join('\n'));
  plainTexts.set(row, text);
  return text;
}

/** The screen of an analysis: what it found in figures, and then row by row. */
export function AnalysisScreen<Result extends { generated_at: string }, Row extends object>(
  props: AnalysisScreenProps<Result, Row>,
) {
  const { path, texts, figuresOf, rowsOf, keyOf, searchedIn, columns } = props;
  const { t } = useTexts();
  const writeDate = useDate();
  const analysis = useAnalysis<Result>(path);
  const { data } = analysis;
  const rows = {
    ...analysis,
    data: data && [...rowsOf(data)],
    narrowedBy: undefined,
    isFound: (row: Row, search: string) => plainTextOf(row, searchedIn).includes(plainText(search)),
  };
  const list = useList<Row>(path, { pageSize: 10, among: rows });

  if (!data) {
    return (
      <section className="card">
        <div className="list-head">
          <h1 className="title">{texts.title}</h1>
          <div className="actions">
            <BackLink />
          </div>
        </div>
        <WithoutResult analysis={analysis} preparing={texts.preparing} />
      </section>
    );
  }
  return (
    <>
      <Figures figures={figuresOf(data)} hasFailed={false} />
      <ListCard
        title={texts.title}
        note={`${t('ai.crossSell.metrics.generatedAt')} ${writeDate(data.generated_at)}`}
        noun={texts.noun}
        list={list}
        action={<BackLink />}
        tools={<SearchBox search={list.search} label={texts.search} />}
      >
        <DataTable
          query={list.rows}
          columns={columns}
          keyOf={keyOf}
          empty={
            <Empty icon={PackageSearch} title={list.search.text ? t('ai.common.notFound') : texts.empty} />
          }
        />
      </ListCard>
    </>
  );
}

const BackLink = () => {
  const { t } = useTexts();
  return (
    <Link className="button" to="/ai-reports">
      <ArrowLeft aria-hidden />
      <span className="word">{t('ai.common.back')}</span>
    </Link>
  );
};

/** What stands in the place of a result: it is being prepared, or why there is none. */
function WithoutResult({ analysis, preparing }: { analysis: AnalysisReading; preparing: string }) {
  const { t } = useTexts();
  const { isFetching, error } = analysis;
  if (isFetching) return <AiPreparingSplash subtext={preparing} />;
  switch (troubleOf(error)) {
    case 'keyMissing':
      return <ApiKeyErrorPanel isRefused={false} />;
    case 'keyRefused':
      return <ApiKeyErrorPanel isRefused />;
    case 'switchedOff':
      return <Empty icon={Unplug} title={t('ai.common.switchedOff')} />;
    case 'noData':
      return (
        <Empty icon={PackageSearch} title={error?.message ?? ''}>
          {t('ai.common.noDataNote')}
        </Empty>
      );
    default:
      return <Failure of={analysis} />;
  }
}
