import classes from './loadingIndicator.module.css';

/** Stands in a block until its component's code has arrived. */
export function LoadingIndicator({ inline }: { inline: boolean }) {
  const Box = inline ? 'span' : 'div';
  return (
    <Box className={inline ? classes.inline : classes.block} aria-hidden="true">
      <span className={classes.spinner} />
    </Box>
  );
}
