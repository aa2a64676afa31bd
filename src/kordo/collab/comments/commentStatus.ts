/**
 * The numbers in which the status of threads and comments is stored.
 */
export const ThreadStatus = { CREATED: 0, RESOLVED: 1, DELETE: 2 } as const;
export const CommentStatus = { CREATED: 0, EDITED: 1, DELETED: 2 } as const;
