/*
 * Ties the shared write-access hook to this editor's `noteLives`.
 */
import { useCanWrite as useAccess } from '../../../common/note/useNote';
import { noteLives } from './noteLives';

export const useCanWrite = (): boolean => useAccess(noteLives);
