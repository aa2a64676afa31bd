export { cleanForeignMarkup, cleanStoredMarkup } from '../../../common/trust/cleanMarkup';
export { cleanBoxedMarkup } from '../../../common/trust/sanitizer';
