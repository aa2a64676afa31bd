/*
 * Draws a badge's translated text as a styled label or, with `isDrawn`, as an SVG ribbon whose
 * fold takes the second colour.
 */
import { t } from '../../gallery/galleryL10n';
import type { Badge } from '../../store/catalogue/catalogueTypes';
import classes from './cards.module.css';

/**
 * Decides which badges are drawn at all. The lookup asks for own keys, so a name such as
 * `toString` finds no inherited member.
 */
const colours: Partial<Record<Badge, [front: string, fold: string]>> = {
  LATESR: ['#37ABFF', '#044370'],
  HOT: ['#FA6104', '#943901'],
  FEATURED: ['#52C8A8', '#018B94'],
};

/** A ribbon over the template's picture: a label, or a drawn banner. */
export function TemplateBadge({ badge = 'BADGE_NO', isDrawn }: { badge?: Badge; isDrawn?: boolean }) {
  // The service may know others.
  const [front, fold] = (Object.hasOwn(colours, badge) && colours[badge]) || [];
  // `BADGE_NO`, the default, has no colours and ends here.
  if (!front) return null;
  const text = t(`TemplateCard.operator.tag.${badge}`);
  if (!isDrawn) return <span className={`${classes.badge} ${classes[badge]}`}>{text}</span>;
  return (
    <svg className={classes.ribbon} viewBox="0 0 36 23" role="img" aria-label={text}>
      <path d="M0 19h4v4z" fill={fold} />
      <path d="M0 0h36l-4 9.500L36 19H0z" fill={front} />
      <text x="16.5" y="13.3" fill="white" fontSize="10.5" fontWeight="600" textAnchor="middle">
        {text}
      </text>
    </svg>
  );
}
