/*
 * Loads the audio and video views on first use, through React's lazy and whenLoaded.
 */
import { lazy } from 'react';
import { whenLoaded } from './whenLoaded';

export const AudioBlock = whenLoaded(lazy(() => import('../audio/AudioBlockView')));
export const VideoBlock = whenLoaded(lazy(() => import('../video/VideoBlockView')));
