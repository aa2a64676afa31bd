/** Where the page that frames this one comes from; nothing when it can't be told. */
function embeddingOrigin(): string | undefined {
  const [nearest] = location.ancestorOrigins ?? [];
  const origin = nearest ?? (document.referrer && new URL(document.referrer).origin);
  return origin && origin !== 'null' ? origin : undefined;
}

/** A window message to the editor page that frames the graph, and to nobody else. */
export function postToParent({ name, info }: { name: string; info: unknown }): void {
  // Without a known origin only a parent of the page's own origin may read it. Local files have none to
  // name, and nobody but another of the app's files can frame them.
  const unknown = location.protocol === 'file:' ? '*' : '/';
  parent.postMessage({ origin: 'bidi', name, info }, embeddingOrigin() ?? unknown);
}
