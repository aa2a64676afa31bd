import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { platform } from '../../base/config/platform';

/** Phones and desktops have names of their own for what is done with a recording. */
export function reportAudio(onMobile: string, onDesktop: string): void {
  if (platform.getIsMobile()) analyticsHelper(onMobile, 'note_editor_block');
  else analyticsHelper(onDesktop, 'block_selection');
}
