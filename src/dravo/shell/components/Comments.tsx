import { lazy, Suspense } from 'react';
import { useStoreValue } from '../../base/store/useStoreValue';

const CommentColumn = lazy(async () => ({
  default: (await import('../../comments/interface/CommentColumn')).CommentColumn,
}));

/** The comment column, fetched for the first note that has one. */
export function Comments() {
  const comments = useStoreValue(state => state.comments);
  return <Suspense>{comments && <CommentColumn {...comments} />}</Suspense>;
}
