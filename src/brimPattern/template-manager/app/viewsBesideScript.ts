declare let __webpack_public_path__: string;
declare let __webpack_get_script_filename__: () => string;

// A host may copy the script's folder anywhere, under any name. The bundler would look from the build's root.
const script = document.currentScript;
if (script instanceof HTMLScriptElement && script.src) {
  __webpack_public_path__ = new URL('.', script.src).href;
  __webpack_get_script_filename__ = () => 'views.js';
}

export {};
