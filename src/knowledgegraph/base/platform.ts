export const isMacPlatform = () => navigator.platform.toLowerCase().startsWith('mac');

type WebGL = 'none' | 'emulated' | 'accelerated';

/** What drivers call themselves where the processor stands in for a graphics chip. */
const emulators = /swiftshader|llvmpipe|software|basic render/i;

let webGL: WebGL | undefined;

/** Asked once: each try costs a drawing context. */
function webGLKind(): WebGL {
  webGL ??= tryWebGL();
  return webGL;
}

function tryWebGL(): WebGL {
  try {
    const canvas = document.createElement('canvas');
    const context = canvas.getContext('webgl2') ?? canvas.getContext('webgl');
    if (!context) return 'none';
    const names = context.getExtension('WEBGL_debug_renderer_info');
    const driver = String(context.getParameter(names?.UNMASKED_RENDERER_WEBGL ?? context.RENDERER));
    context.getExtension('WEBGL_lose_context')?.loseContext();
    return emulators.test(driver) ? 'emulated' : 'accelerated';
  } catch {
    return 'none';
  }
}

/** Whether the web view can draw with WebGL. */
export const supportWebGL = () => webGLKind() !== 'none';

/** Whether a graphics chip does it. Where the processor has to, it draws a plain canvas faster. */
export const hasFastWebGL = () => webGLKind() === 'accelerated';
