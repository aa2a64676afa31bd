import { localStore } from '../storage/localStore';

/** The comments that one person has begun to write in a note, by field. They outlive the note's page. */
export class CommentDrafts<Draft> {
  constructor(private readonly note: string) {}

  private nameOf(field: string): string {
    return `comment_draft ${this.note} ${field}`;
  }

  has(field: string): boolean {
    return localStore.getItem(this.nameOf(field)) !== null;
  }

  get(field: string): Draft | undefined {
    return localStore.getJson(this.nameOf(field)) as Draft | undefined;
  }

  set(field: string, draft: Draft): void {
    localStore.setItem(this.nameOf(field), JSON.stringify(draft));
  }

  delete(field: string): void {
    localStore.removeItem(this.nameOf(field));
  }
}
