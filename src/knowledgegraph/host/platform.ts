export const isMacPlatform = () => navigator.platform.toLowerCase().startsWith('mac');

let webGL: boolean | undefined;

/** Whether the web view can draw with WebGL. Asked once: each try costs a drawing context. */
export function supportWebGL(): boolean {
  webGL ??= tryWebGL();
  return webGL;
}

function tryWebGL(): boolean {
  try {
    const canvas = document.createElement('canvas');
    const context = canvas.getContext('webgl2') ?? canvas.getContext('webgl');
    context?.getExtension('WEBGL_lose_context')?.loseContext();
    return context !== null;
  } catch {
    return false;
  }
}
