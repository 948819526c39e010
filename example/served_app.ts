/** The app that `npm start` shows, unless `APP` names the file of another. */
export { definition } from './app/definition.ts';
