import classes from './loadingSpinner.module.css';

/** Stands in a block, or in the text, until its component's code has arrived. */
export function LoadingSpinner({ inline }: { inline: boolean }) {
  const Box = inline ? 'span' : 'div';
  return (
    <Box className={inline ? classes.inline : classes.block} aria-hidden="true">
      <svg width="60" height="60" viewBox="0 0 66 66" aria-hidden="true">
        <circle cx="33" cy="33" r="30" fill="none" strokeWidth="6" strokeLinecap="round" />
      </svg>
    </Box>
  );
}
