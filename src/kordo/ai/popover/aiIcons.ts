/*
 * Holds the assistant's drawings as one constant object, each made by defineIcon from a name
 * beginning with `ai-` and a piece of SVG markup. Nothing here draws them: other code picks an
 * entry and hands it to a component such as Icon.
 */
import { defineIcon } from '../../../common/ui/icons/iconSprite';

/**
 * The shapes are laid out within a square of 24 units. Only `stop` sets a fill, currentColor, so
 * it takes the text colour around it; the others leave fill and stroke to whatever draws them.
 * Keep each name distinct, since ScenarioIcon can also ask for a drawing by its name alone.
 */
export const aiIcons = {
  assistant: defineIcon(
    'ai-assistant',
    '<path d="M10.500 4.500l1.700 4.800 4.800 1.700-4.800 1.700-1.700 4.800-1.700-4.800L4 11l4.800-1.700zM18 3.500v4M16 5.500h4M18.500 16v3M17 17.500h3"/>',
  ),
  send: defineIcon('ai-send', '<path d="M12 19V5.500M6 11l6-6 6 6"/>'),
  stop: defineIcon('ai-stop', '<rect x="7" y="7" width="10" height="10" rx="1.500" fill="currentColor"/>'),
  polish: defineIcon(
    'ai-polish',
    '<path d="M5 19l9.500-9.500M13 4.500v3M11.500 6h3M18.500 9.500v3M17 11h3M18 4l-2 2"/>',
  ),
  back: defineIcon('ai-back', '<path d="M14.500 6l-6 6 6 6"/>'),
  next: defineIcon('ai-next', '<path d="M9.500 6l6 6-6 6"/>'),
  reload: defineIcon('ai-reload', '<path d="M19 12a7 7 0 11-2.200-5.100M19 4v4h-4"/>'),
  questions: defineIcon(
    'ai-questions',
    '<path d="M9 17.500h6M10 20h4M12 4a5.500 5.500 0 00-3.200 10c.700.500 1.200 1.300 1.200 2h4c0-.700.500-1.500 1.200-2A5.500 5.500 0 0012 4z"/>',
  ),
  usage: defineIcon(
    'ai-usage',
    '<circle cx="12" cy="12" r="8"/><path d="M9.800 9.800a2.300 2.300 0 113.400 2c-.800.500-1.200 1-1.200 1.900M12 16.200v.100"/>',
  ),
  like: defineIcon(
    'ai-like',
    '<path d="M7.500 11v8.500h-3V11zM7.500 11l3.500-7c1.500 0 2.300 1 2 2.500L12.500 9.500H18a1.600 1.600 0 011.600 2l-1.500 6.500a2 2 0 01-2 1.500H7.500"/>',
  ),
  dislike: defineIcon(
    'ai-dislike',
    '<path d="M7.500 13V4.500h-3V13zM7.500 13l3.500 7c1.500 0 2.300-1 2-2.500l-.500-3H18a1.600 1.600 0 001.600-2L18.100 6a2 2 0 00-2-1.500H7.500"/>',
  ),
  report: defineIcon('ai-report', '<path d="M6 20.500V4.500h11.500l-2 4 2 4H6"/>'),
  history: defineIcon('ai-history', '<circle cx="12" cy="12" r="8"/><path d="M12 7.500V12l3 2"/>'),
};
