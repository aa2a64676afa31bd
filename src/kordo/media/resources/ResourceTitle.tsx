import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { useState } from 'react';
import { formatFileSize } from '../../../common/text/formatFileSize';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { useStoreValue } from '../../base/store/useStoreValue';
import { splitFileName } from '../../base/utils/fileTypes';
import { SetAttrsStep } from '../../base/views/SetAttrsStep';
import { InlineNameInput } from './InlineNameInput';

type GetPos = () => number | undefined;

/** Sets attributes of the node at its present place. */
export function setNodeAttrs(view: EditorView, getPos: GetPos, change: object): void {
  const pos = getPos();
  const node = pos === undefined ? null : view.state.doc.nodeAt(pos);
  if (node) view.dispatch(view.state.tr.step(new SetAttrsStep(pos as number, { ...node.attrs, ...change })));
}

/** Renaming within the block: the extension stays, an empty name changes nothing. */
export function useRename(view: EditorView, node: Node, getPos: GetPos) {
  const [isRenaming, setRenaming] = useState(false);
  const { hash, url, filename } = node.attrs;
  const { name = '', ext = '' } = splitFileName(filename ?? '');
  const finish = (text: string) => {
    setRenaming(false);
    const newname = (text.trim() || name) + ext;
    // The field tells of its end once more when it goes.
    if (newname === view.state.doc.nodeAt(getPos() ?? 0)?.attrs.filename) return;
    setNodeAttrs(view, getPos, { style: null, filename: newname });
    HostNotifier.send('rename', { hash, url, newname });
  };
  return { name, ext, isRenaming, start: () => setRenaming(true), finish };
}

/** A resource's name, or the field that changes it. */
export function ResourceTitle({ rename }: { rename: ReturnType<typeof useRename> }) {
  const { name, ext, isRenaming, finish } = rename;
  const t = (key: string) => kordoL10n.t(key);
  if (isRenaming)
    return (
      <InlineNameInput value={name} label={t('file menu rename')} onInputDone={finish} onBlur={finish} />
    );
  return (
    <span className="resource-title">
      {name || t('Untitled Attachment')}
      {ext}
    </span>
  );
}

/** How large the resource is, and how far its upload has come. */
export function ResourceStatus({ node }: { node: Node }) {
  const { hash, filesize, uploadstate } = node.attrs;
  const progress = useStoreValue(({ resource }) => resource.uploadProgressMap[hash]);
  return (
    <>
      {filesize && <span className="resource-size">{formatFileSize(Number(filesize))}</span>}
      {uploadstate === 'failed' ? (
        <span className="resource-upload error">上传失败</span>
      ) : (
        typeof progress === 'number' && <span className="resource-upload">{`正在上传(${progress}%)`}</span>
      )}
    </>
  );
}
