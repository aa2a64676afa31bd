import type { TasksState } from './TasksState';

export const candidateMark = 'data-task-candidate';

/** A line that was split has passed the mark on. */
export function cleanCandidateMarks({ candidate: { node } }: TasksState, field: Element): void {
  if (!node) return;
  for (const marked of field.querySelectorAll(`[${candidateMark}]`))
    if (marked !== node) marked.removeAttribute(candidateMark);
}
