import { useRef, useState } from 'react';
import { HostNotifier } from '../../base/host/hostNotifier';
import { splitFileName } from '../../base/resources/fileTypes';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { blockAt, setBlockAttrs } from '../../base/views/blockActions';
import { changeMovedResource } from './resourcesPlugin';

export type Rename = ReturnType<typeof useRename>;

/** Renaming within the block: the extension stays, an empty name changes nothing. `more` is set with the name. */
export function useRename(block: NodeViewProps, more: object = {}) {
  const [isRenaming, setRenaming] = useState(false);
  // The field tells of its end at Enter, when it loses the focus and when it goes: only the first counts.
  const started = useRef<string>(undefined);
  const { name = '', ext = '' } = splitFileName(block.node.attrs.filename ?? '');
  const start = () => {
    started.current = splitFileName((blockAt(block)?.node ?? block.node).attrs.filename ?? '').name ?? '';
    setRenaming(true);
  };
  const store = (text: string) => {
    const before = started.current;
    const entry = text.trim();
    if (before === undefined || !entry || entry === before) return;
    // Saved on the way, it may still be taken back.
    started.current = entry;
    const found = blockAt(block);
    const { hash, url, filename } = (found?.node ?? block.node).attrs;
    const newname = entry + ext;
    if (newname === filename) return;
    const tell = () => HostNotifier.send('rename', { hash, url, newname });
    if (!found) changeMovedResource(block, block.node, { filename: newname }, tell);
    else if (setBlockAttrs(block, { ...more, filename: newname })) tell();
  };
  const finish = (text: string) => {
    store(text);
    started.current = undefined;
    setRenaming(false);
  };
  return { block, name, ext, isRenaming, start, store, finish };
}
