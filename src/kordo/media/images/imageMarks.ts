import { isRecord } from '../../../common/data/isRecord';
import { addressRuns } from '../../../common/trust/addresses';
import { decodeBase64Text } from '../../base/text/base64';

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

function recordIn(text: string): Record<string, unknown> | undefined {
  try {
    const record = JSON.parse(text);
    return isRecord(record) ? record : undefined;
  } catch {
    return undefined;
  }
}

/** An older client's comment on the picture, which has a form of its own. */
function annotationIn(marks: unknown): Record<string, unknown> | undefined {
  try {
    return typeof marks === 'string' ? recordIn(decodeBase64Text(marks)) : undefined;
  } catch {
    return undefined;
  }
}

/** Members that another client has added come along. */
export function imageExtras(marks: unknown): ImageExtras {
  const { align, link, ...others } = recordIn(decoded(marks)) ?? annotationIn(marks) ?? {};
  return {
    ...others,
    align: align === 'center' || align === 'right' ? align : undefined,
    link: typeof link === 'string' && link && !addressRuns(link) ? link : undefined,
  };
}

export const encodeExtras = (extras: ImageExtras): string => encodeURIComponent(JSON.stringify(extras));

/** The tree of a picture that shows a mind map: the map's page keeps it as JSON in a hidden element. */
export function mindMapTree(marks: unknown): { mode?: unknown } | undefined {
  const markup = decoded(marks);
  if (!markup.includes('<center')) return undefined;
  const { body } = new DOMParser().parseFromString(markup, 'text/html');
  return recordIn(body.querySelector('center')?.textContent ?? '');
}

export function isMindMap(marks: unknown): boolean {
  const markup = decoded(marks);
  return markup.includes('<vq-note') && markup.includes('<center');
}
