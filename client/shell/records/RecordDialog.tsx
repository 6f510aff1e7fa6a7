import type { ReactNode } from 'react';
import { RequestError } from '../session/api.ts';
import { type Details, DetailsList } from '../ui/DetailsList.tsx';
import { Dialog } from '../ui/Dialog.tsx';
import { Failure, SkeletonLines } from '../ui/Signs.tsx';
import { useRecord } from './lists.ts';
import './recordDialog.css';

interface RecordDialogProps<Row> {
  path: string;
  id: number;
  title: string;
  notFound: string;
  detailsOf: (row: Row) => Details;
  pictureOf?: ((row: Row) => ReactNode) | undefined;
  /** Related records, below the details. */
  partsOf?: (row: Row) => ReactNode;
  className?: string;
  onClose: () => void;
}

/** Shows the details of a record, as the server has it now. */
export function RecordDialog<Row>(props: RecordDialogProps<Row>) {
  const { path, id, title, notFound, detailsOf, pictureOf, partsOf, onClose } = props;
  const record = useRecord<Row>(path, id);
  const { data, error } = record;
  const isGone = error instanceof RequestError && error.status === 404;
  return (
    <Dialog title={title} className={props.className} onClose={onClose}>
      {data && (
        <>
          {pictureOf && <div className="portrait">{pictureOf(data)}</div>}
          <DetailsList details={detailsOf(data)} />
          {partsOf?.(data)}
        </>
      )}
      {isGone && <p role="alert">{notFound}</p>}
      {error && !isGone && <Failure of={record} />}
      {!data && !error && (
        <div className="details" aria-busy>
          <SkeletonLines />
        </div>
      )}
    </Dialog>
  );
}
