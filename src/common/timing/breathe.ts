/** Gives way to the page's other work when it has been at it for a while. */
export async function breathe(since: { time: number }): Promise<void> {
  if (performance.now() - since.time < 30) return;
  await new Promise(resolve => setTimeout(resolve));
  since.time = performance.now();
}
