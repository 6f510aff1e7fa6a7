import { db } from '../../lib/database.ts';
import { above } from '../../lib/model/conditions.ts';
import { ChecklistSubmission } from '../../model/checklistSubmission.ts';
import { removeUpload } from '../fileService.ts';
import { photoPath } from './checklistSubmissionForm.ts';

const UPLOADED = /^\/uploads\/checklists\/(?!\.{1,2}$)([^/\\]+)$/;

/** How many submissions are read at once: their answers may be long. */
const SOME = 100;

/** The names of the photos in all that a company has filled in. */
export async function findPhotos(company_id: number): Promise<Set<string>> {
  const names = new Set<string>();
  for (let last = 0; ; ) {
    const submissions = await ChecklistSubmission.findAll({
      where: { company_id, checklist_submission_id: above(last) },
      columns: ['checklist_submission_id', 'answers'],
      order: { checklist_submission_id: 'asc' },
      limit: SOME,
    });
    for (const answer of submissions.flatMap(({ answers }) => Object.values(answers))) {
      const [, name] = UPLOADED.exec(String(answer)) ?? [];
      if (name) names.add(name);
    }
    const next = submissions[SOME - 1];
    if (!next) return names;
    last = next.checklist_submission_id;
  }
}

/** Call this when a submission is gone. Another one may show the photo: an answer can name any address. */
export async function deletePhoto(name: string): Promise<void> {
  const [shown] = await db.lists(
    'SELECT 1 FROM checklist_submissions WHERE INSTR(CAST(answers AS CHAR), ?) > 0 LIMIT 1',
    [photoPath(name)],
  );
  if (!shown) await removeUpload('checklists', name);
}
