import type { QZUtility } from '../../site/QZUtility';
import { liesBehindAnother, waitingAddress } from '../../utils/waitingPicture';

/** The host puts the least width and height of a cover in place of these two before it evaluates the script. */
declare const $1: number;
declare const $2: number;
declare const qzUtility: QZUtility;

export interface CoverVideoSources {
  title: string | null;
  videoSources?: string[];
  coverSrc?: string | null;
}

/** What the card of a clip shows: the title, the videos, and the first image large enough. */
function FindCoverVideoSources(minWidth: number, minHeight: number): CoverVideoSources {
  const videoSources = qzUtility.getVideoSource(document.body);
  let coverSrc: string | null | undefined;
  try {
    const images = Array.from(document.querySelectorAll('img'));
    const cover = images.find(
      image => image.width >= minWidth && image.height >= minHeight && !liesBehindAnother(image),
    );
    coverSrc = cover && (waitingAddress(cover) ?? cover.getAttribute('src'));
  } catch (error) {
    console.error(error);
  }
  const info = qzUtility.findWebPageBasicInfo();
  coverSrc ||= info.cover;
  if (coverSrc?.startsWith('//')) coverSrc = `https:${coverSrc}`;
  return { title: info.title, videoSources, coverSrc };
}

export default FindCoverVideoSources($1, $2);
