export { replaceDifference } from '../growing/replaceDifference';
export { aiResultToNodes } from './aiResultToSlice';
export { GrowingAnswer } from './GrowingAnswer';
export { parseAIMarkdownResult } from './parseAIMarkdownResult';
