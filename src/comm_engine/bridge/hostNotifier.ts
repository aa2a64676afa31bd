interface HostTarget {
  handlePageEvent?: (text: string) => void;
}

interface HostPage {
  webkit?: { messageHandlers?: Record<string, { postMessage: (text: string) => void } | undefined> };
  Corvanta?: Record<string, HostTarget | undefined>;
}

/**
 * The function that hands a text to the first host object present for the bridge `name`. Host
 * objects are looked up at every text, since a host may inject them late.
 */
export function hostNotifier(name: string): (text: string) => void {
  return text => {
    if (!text || typeof window === 'undefined') return;
    const page = window as HostPage;
    const handler = page.webkit?.messageHandlers?.[name];
    if (handler) {
      handler.postMessage(text);
      return;
    }
    const globals = window as unknown as Record<string, HostTarget | undefined>;
    const target = [page.Corvanta?.[name], globals[name]].find(
      candidate => typeof candidate?.handlePageEvent === 'function',
    );
    target?.handlePageEvent?.(text);
  };
}
