/*
 * Gathers the program modules into one array typed as plain `HostProgram[]`, so whoever reads it
 * sees page commands and toolbar states only as `unknown`.
 */
import { clip } from './clip/clip';
import { dravo } from './dravo';
import { templateGallery } from './gallery';
import { knowledgeGraph, noteLinks } from './graph/graph';
import { kordo } from './kordo';
import { media } from './media';
import { messages } from './messages/messages';
import { mindmap } from './mindmap';
import type { HostProgram } from './program';

export const programs: HostProgram[] = [
  kordo,
  dravo,
  mindmap,
  media,
  messages,
  clip,
  knowledgeGraph,
  noteLinks,
  templateGallery,
];
