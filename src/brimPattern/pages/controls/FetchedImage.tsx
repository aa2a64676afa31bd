import { type ComponentProps, useEffect, useState } from 'react';
import { useOnLine } from './useOnLine';

interface FetchedImageProps extends ComponentProps<'img'> {
  /** Shown while there is no address, and where it can't be had. */
  fallback?: string;
}

/** A picture of the service. One that couldn't be had is asked for again once the device is connected. */
export function FetchedImage({ src, fallback, alt, ...attributes }: FetchedImageProps) {
  const isOnLine = useOnLine();
  const [failed, setFailed] = useState<string>();
  useEffect(() => {
    if (isOnLine) setFailed(undefined);
  }, [isOnLine]);
  return (
    <img
      {...attributes}
      alt={alt}
      src={src && src !== failed ? src : fallback}
      draggable={false}
      onError={() => setFailed(src)}
    />
  );
}
