/** The app that `npm start` shows. For `APP=example/my_app.ts` the builds put that file in place of this one. */
export { definition } from './app/definition.ts';
