export { replaceDifference } from '../gateway/replaceDifference';
export { aiResultToNodes } from './aiResultToSlice';
export { GrowingAnswer } from './GrowingAnswer';
export { parseAIMarkdownResult } from './parseAIMarkdownResult';
