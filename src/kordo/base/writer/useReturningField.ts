import { type RefObject, useCallback } from 'react';
import { goOnAfterLock } from '../../../common/note/goOnAfterLock';
import { platform } from '../config/platform';
import { canWrite, noteLives } from '../editor/noteLives';

/** What is on the page now. */
const fields = new Map<string, HTMLTextAreaElement>();

/**
 * The ref of a field that goes when the note is locked, and comes back under the same name: who was writing in it goes
 * on there.
 */
export const useReturningField = (name: string, field: RefObject<HTMLTextAreaElement | null>) =>
  useCallback(
    (area: HTMLTextAreaElement) => {
      const life = noteLives.current;
      field.current = area;
      fields.set(name, area);
      return () => {
        field.current = null;
        fields.delete(name);
        if (life.isOver || canWrite() || area.ownerDocument.activeElement !== area) return;
        const { selectionStart, selectionEnd } = area;
        goOnAfterLock(life, area, platform.getIsMobile(), () =>
          // It is drawn in answer to the same news.
          queueMicrotask(() => {
            const back = fields.get(name);
            back?.focus({ preventScroll: true });
            back?.setSelectionRange(selectionStart, selectionEnd);
          }),
        );
      };
    },
    [name, field],
  );
