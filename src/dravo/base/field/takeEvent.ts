/** Keeps the event from the browser and, as a handler's answer, from the plugins that follow. */
export function takeEvent(event: Event): true {
  event.preventDefault();
  event.stopPropagation();
  return true;
}
