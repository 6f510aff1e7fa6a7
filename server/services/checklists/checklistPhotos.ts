import { db } from '../../lib/database.ts';
import { above } from '../../lib/model/conditions.ts';
import { ChecklistSubmission } from '../../model/checklistSubmission.ts';
import { removeUploadedFile } from '../fileService.ts';
import { photoPath } from './checklistSubmissionForm.ts';

const PHOTO_PATH = /^\/uploads\/checklists\/(?!\.{1,2}$)([^/\\]+)$/;

/** Submissions per query. Limited because their answers may be long. */
const BATCH_SIZE = 100;

/** File names of the photos in all submissions of a company. */
export async function findPhotos(company_id: number): Promise<Set<string>> {
  const names = new Set<string>();
  for (let last = 0; ; ) {
    const submissions = await ChecklistSubmission.findAll({
      where: { company_id, checklist_submission_id: above(last) },
      columns: ['checklist_submission_id', 'answers'],
      order: { checklist_submission_id: 'asc' },
      limit: BATCH_SIZE,
    });
    for (const answer of submissions.flatMap(({ answers }) => Object.values(answers))) {
      const [, name] = PHOTO_PATH.exec(String(answer)) ?? [];
      if (name) names.add(name);
    }
    const next = submissions[BATCH_SIZE - 1];
    if (!next) return names;
    last = next.checklist_submission_id;
  }
}

/**
 * Deletes a photo unless another submission refers to it: an answer can contain any path. Call it after the submission
 * was deleted.
 */
export async function deleteUnusedPhoto(name: string): Promise<void> {
  const [shown] = await db.selectArrays(
    'SELECT 1 FROM checklist_submissions WHERE INSTR(CAST(answers AS CHAR), ?) > 0 LIMIT 1',
    [photoPath(name)],
  );
  if (!shown) await removeUploadedFile('checklists', name);
}
