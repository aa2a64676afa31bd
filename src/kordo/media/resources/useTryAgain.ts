import { useEffect, useEffectEvent } from 'react';

/** What couldn't be fetched is tried again once it is stored, or the connection is back. */
export function useTryAgain(uploadstate: unknown, tryAgain: () => void): void {
  const run = useEffectEvent(tryAgain);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the host tells by it that the resource is stored.
  useEffect(() => {
    const listen = () => run();
    listen();
    window.addEventListener('online', listen);
    return () => window.removeEventListener('online', listen);
  }, [uploadstate]);
}
