/** What a picture carries beside its data: how it stands, and where it leads. */
export interface ImageExtras {
  /** Left when absent. */
  align?: 'center' | 'right';
  link?: string;
}

function decoded(marks: unknown): string {
  if (typeof marks !== 'string') return '';
  try {
    return decodeURIComponent(marks);
  } catch {
    return marks;
  }
}

function parsed(text: string): any {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

export function imageExtras(marks: unknown): ImageExtras {
  const record = parsed(decoded(marks));
  return typeof record === 'object' && record !== null && !Array.isArray(record) ? record : {};
}

export const encodeExtras = (extras: ImageExtras): string => encodeURIComponent(JSON.stringify(extras));

/** The tree of a picture that shows a mind map: the map's page keeps it as JSON in a hidden element. */
export function mindMapTree(marks: unknown): { mode?: string } | undefined {
  const markup = decoded(marks);
  if (!markup.includes('<center')) return undefined;
  const { body } = new DOMParser().parseFromString(markup, 'text/html');
  const tree = parsed(body.querySelector('center')?.textContent ?? '');
  return typeof tree === 'object' && tree !== null ? tree : undefined;
}

export function isMindMap(marks: unknown): boolean {
  const markup = decoded(marks);
  return markup.includes('<vq-note') && markup.includes('<center');
}
