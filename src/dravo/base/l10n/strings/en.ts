/*
 * English interface texts under the keys that loc looks up; most keys are the wording itself, but
 * the two placeholders and 'deep find content' are not.
 */
import type { Strings } from '../../../../common/text/Localizer';

export const en: Strings = {
  'placeholder-copy': 'Start writing',
  'placeholder-copy-mobile': 'Tap here to start writing',
  'Tap to Download': 'Tap to Download',
  'Download failed': 'Download failed',
  'deep find content': 'Found in content',
  Search: 'Search',
  Replace: 'Replace',
  'Find text in note': 'Find text in note',
  'Replace with': 'Replace with',
  'Match case': 'Match case',
  'Replace All': 'Replace All',
  Previous: 'Previous',
  Next: 'Next',
  Close: 'Close',
};
