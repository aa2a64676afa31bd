import { defineIcon } from '../icons/iconSprite';

/** How far the buttons of a player jump, in seconds. Their icons say so. */
export const skipTime = 15;

const fifteen =
  '<path stroke-width="1.1" d="M8.3 10.7l1.2-.9v5.4M15.2 9.8h-2.7l-.3 2.3c3.900-1.200 4.100 4 0 2.900"/>';

export const playerIcons = {
  play: defineIcon('player-play', '<path d="M8 5.5v13l11-6.5z" fill="currentColor"/>'),
  pause: defineIcon('player-pause', '<path d="M8.7 6.5v11M15.3 6.5v11" stroke-width="3"/>'),
  back: defineIcon('player-back', `<path d="M3.5 12.5a8.5 8.5 0 102.2-5.7M5.2 3.200v4h4"/>${fifteen}`),
  forward: defineIcon(
    'player-forward',
    `<path d="M20.5 12.5a8.5 8.5 0 11-2.2-5.7M18.8 3.2v4h-4"/>${fifteen}`,
  ),
};
