import type { ReactNode } from 'react';

interface FormHeadProps {
  title: ReactNode;
  note?: string | undefined;
  /** Actions for this part of the form. */
  children?: ReactNode;
}

/** Header of a part of a form. */
export function FormHead({ title, note, children }: FormHeadProps) {
  return (
    <div className="form-head">
      <div>
        <h3>{title}</h3>
        {note && <p className="note">{note}</p>}
      </div>
      {children}
    </div>
  );
}
