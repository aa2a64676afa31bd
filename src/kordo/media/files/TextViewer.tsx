import type { Node } from 'prosemirror-model';
import { type SyntheticEvent, useEffect, useReducer, useState } from 'react';
import { getLogger } from '../../../common/log/loggers';
import { kordoL10n } from '../../base/l10n/localizer';
import { useTryAgain } from '../resources/useTryAgain';
import { decodeTextFile } from './decodeTextFile';

type Status = 'downloading' | 'done' | 'failed';

function takeFocus(event: SyntheticEvent<HTMLElement>): void {
  event.currentTarget.focus({ preventScroll: true });
  event.stopPropagation();
}

/** In a block that can be dragged, the mouse would drag the block instead of selecting words. */
function selectWords(event: SyntheticEvent<HTMLElement>): void {
  takeFocus(event);
  // While the block is selected, a press within it would begin to drag that selection.
  if (!event.currentTarget.contains(getSelection()?.anchorNode ?? null)) getSelection()?.removeAllRanges();
  const block = event.currentTarget.closest<HTMLElement>('[draggable="true"]');
  if (!block) return;
  block.draggable = false;
  window.addEventListener('mouseup', () => block.setAttribute('draggable', 'true'), {
    once: true,
    capture: true,
  });
}

/** An attached text, shown as it is: never as markup. */
export function TextViewer({ client, node }: { client: string; node: Node }) {
  const { url, uploadstate } = node.attrs;
  const [{ text, status }, setContent] = useState<{ text: string; status: Status }>({
    text: '',
    status: 'downloading',
  });
  const [attempt, tryAgain] = useReducer((count: number) => count + 1, 0);
  useTryAgain(uploadstate, () => status === 'failed' && tryAgain());
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt asks anew.
  useEffect(() => {
    const request = new AbortController();
    setContent({ text: '', status: 'downloading' });
    const cache = client === 'web' ? 'reload' : 'default';
    fetch(url, { mode: 'cors', credentials: 'include', cache, signal: request.signal })
      .then(answer => {
        if (!answer.ok) throw new Error(String(answer.status));
        return answer.arrayBuffer();
      })
      .then(bytes => setContent({ text: decodeTextFile(bytes), status: 'done' }))
      .catch(error => {
        if (request.signal.aborted) return;
        getLogger('files').error('TextViewer: 下载文本失败', error);
        setContent({ text: '', status: 'failed' });
      });
    return () => request.abort();
  }, [url, client, attempt]);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: takes the focus so that its text can be selected and copied.
    <div
      className={`nestedSelectable file-text ${status}`}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a long text is scrolled by key.
      tabIndex={0}
      onMouseDown={selectWords}
      onTouchStart={takeFocus}
    >
      {status === 'failed' && kordoL10n.t('Attachment download error')}
      {status === 'downloading' && kordoL10n.t('Downloading...')}
      {text}
    </div>
  );
}
