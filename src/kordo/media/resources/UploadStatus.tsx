/*
 * Shows a failed upload or its percentage, and nothing when neither is known.
 */
import type { Node } from 'prosemirror-model';
import { useStoreValue } from '../../base/store/useStoreValue';

/** How far a resource's upload has come. */
export function UploadStatus({ node }: { node: Node }) {
  const { hash, uploadstate } = node.attrs;
  // A whole percentage, looked up by hash.
  const progress = useStoreValue(({ resource }) => resource.uploadProgressMap[hash]);
  // Failure comes first, so a percentage left in the map can't hide it.
  if (uploadstate === 'failed') return <span className="upload-progress error">上传失败</span>;
  return typeof progress === 'number' && <span className="upload-progress">{`正在上传(${progress}%)`}</span>;
}
