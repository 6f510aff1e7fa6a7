import { ArrowLeft, PackageSearch, Unplug } from 'lucide-react';
import { Link } from 'react-router';
import { type QueryState, useList } from '../../shell/records/lists.ts';
import { useDate } from '../../shell/session/companySettings.ts';
import type { Dictionary, TextKey } from '../../shell/texts/translator.ts';
import { useTexts } from '../../shell/texts/useTexts.ts';
import { CardHead } from '../../shell/ui/CardHead.tsx';
import type { Tone } from '../../shell/ui/classes.ts';
import { type Column, DataTable } from '../../shell/ui/DataTable.tsx';
import { Figures } from '../../shell/ui/Figures.tsx';
import { ListCard, type Noun, SearchBox } from '../../shell/ui/ListCard.tsx';
import { Empty, Failure } from '../../shell/ui/Signs.tsx';
import { foldText } from '../../shell/values/foldText.ts';
import { searchTextOf } from '../../shell/values/searchTextOf.ts';
import { AiPreparingSplash } from './AiPreparingSplash.tsx';
import { ApiKeyErrorPanel } from './ApiKeyErrorPanel.tsx';
import type { AnalysisResults, AnalysisRows } from './results.ts';
import { troubleOf, useAnalysis } from './useAnalysis.ts';
import './analyses.css';

/** Keys of the texts for the metrics or the columns of an analysis. */
type TextNameOf<
  Name extends keyof AnalysisResults,
  Group extends 'metrics' | 'headers',
> = keyof Dictionary['ai'][Name][Group] & string;

interface AnalysisScreenProps<Name extends keyof AnalysisResults> {
  /** Key of its texts. */
  name: Name;
  path: string;
  figuresOf: (
    result: AnalysisResults[Name],
  ) => readonly (readonly [name: TextNameOf<Name, 'metrics'>, value: string, tone?: Tone])[];
  rowsOf: (result: AnalysisResults[Name]) => AnalysisRows[Name][];
  keyOf: (row: AnalysisRows[Name]) => string | number;
  search: TextKey;
  /** Texts of a row that the search covers. */
  searchedIn: (row: AnalysisRows[Name]) => readonly (string | null)[];
  noun: Noun;
  columns: readonly (Column<AnalysisRows[Name]> & { title: TextNameOf<Name, 'headers'> })[];
}

/** Screen of an analysis: its metrics and a table. */
export function AnalysisScreen<Name extends keyof AnalysisResults>(props: AnalysisScreenProps<Name>) {
  const { name, path, figuresOf, rowsOf, keyOf, search, searchedIn, noun, columns } = props;
  const { t } = useTexts();
  const writeDate = useDate();
  const analysis = useAnalysis<AnalysisResults[Name]>(path);
  const { data } = analysis;
  const rows = {
    ...analysis,
    data: data && rowsOf(data),
    narrowedBy: undefined,
    isFound: (row: AnalysisRows[Name], search: string) =>
      searchTextOf(row, searchedIn).includes(foldText(search)),
  };
  const list = useList<AnalysisRows[Name]>(path, { pageSize: 10, localRows: rows });
  const nameOf = (group: 'metrics' | 'headers', text: string) => t(`ai.${name}.${group}.${text}` as TextKey);

  if (!data) {
    return (
      <section className="card">
        <CardHead title={t(`ai.${name}.title`)}>
          <BackLink />
        </CardHead>
        <MissingResult analysis={analysis} preparing={t(`ai.${name}.splashSubtext`)} />
      </section>
    );
  }
  return (
    <>
      <Figures
        figures={figuresOf(data).map(([text, value, tone]) => ({
          label: nameOf('metrics', text),
          value,
          tone,
        }))}
        hasFailed={false}
      />
      <ListCard
        title={t(`ai.${name}.title`)}
        note={`${t('ai.crossSell.metrics.generatedAt')} ${writeDate(data.generated_at)}`}
        noun={noun}
        list={list}
        action={<BackLink />}
        tools={<SearchBox search={list.search} label={t(search)} />}
      >
        <DataTable
          query={list.rows}
          columns={columns.map(({ cell, ...column }) => {
            const title = nameOf('headers', column.title);
            return {
              ...column,
              title,
              cell: column.place === 'figure' ? withColumnTitle(title, cell) : cell,
            };
          })}
          keyOf={keyOf}
          empty={
            <Empty
              icon={PackageSearch}
              title={t(list.search.text ? 'ai.common.notFound' : `ai.${name}.empty`)}
            />
          }
        />
      </ListCard>
    </>
  );
}

/** Adds the title of the column to its cells on phones, where the table has no header. */
function withColumnTitle<Row>(name: string, cell: Column<Row>['cell']): Column<Row>['cell'] {
  return row => (
    <>
      <span className="strong">{cell(row)}</span>
      <p className="note phone-only figure-name">{name}</p>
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

/** Loading state, or the reason why there is no result. */
function MissingResult({ analysis, preparing }: { analysis: QueryState<unknown>; preparing: string }) {
  const { t } = useTexts();
  const { isFetching, error } = analysis;
  if (isFetching) return <AiPreparingSplash subtext={preparing} />;
  const trouble = troubleOf(error);
  switch (trouble) {
    case 'keyMissing':
    case 'keyRefused':
      return <ApiKeyErrorPanel isRefused={trouble === 'keyRefused'} />;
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
