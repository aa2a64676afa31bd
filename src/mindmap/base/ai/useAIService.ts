import { useCallback, useEffect, useRef, useState } from 'react';
import { type AIRequest, type AIStatus, requestAI } from './requestAI';

type ServiceOptions = Pick<AIRequest, 'listeners' | 'auth' | 'hostName' | 'platform'>;

/** For a component that asks the AI: how its request stands, and how to start one. */
export function useAIService(options: ServiceOptions = {}) {
  const [status, setStatus] = useState<AIStatus>('done');
  const latest = useRef(options);
  useEffect(() => {
    latest.current = options;
  });
  const request = useCallback(
    ({ onStatusChange, ...wanted }: Pick<AIRequest, 'desc' | 'continueAfter' | 'onStatusChange'>) =>
      requestAI({
        ...latest.current,
        ...wanted,
        onStatusChange(next) {
          setStatus(next);
          onStatusChange?.(next);
        },
      }),
    [],
  );
  return [status, request] as const;
}
