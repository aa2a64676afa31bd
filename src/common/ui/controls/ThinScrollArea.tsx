import type { ComponentProps } from 'react';
import classes from './controls.module.css';

export interface ThinScrollAreaProps extends ComponentProps<'div'> {
  /** As high as its content, up to `autoHeightMax` pixels. */
  autoHeight?: boolean;
  autoHeightMax?: number;
}

/** Scrolls behind a bar that hardly shows. */
export function ThinScrollArea({
  autoHeight,
  autoHeightMax = 200,
  className = '',
  style,
  ...rest
}: ThinScrollAreaProps) {
  const height = autoHeight ? { maxHeight: autoHeightMax } : { height: '100%' };
  return <div {...rest} className={`${classes.scrollArea} ${className}`} style={{ ...height, ...style }} />;
}
