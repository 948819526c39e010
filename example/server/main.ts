/*
 * Starts the server from the command line, with its settings taken from environment variables. It
 * loads the app's definition, starts the server with it, and then prints where everything is
 * found, what is unpublished and, for an app of one's own, what is wrong with it. The steps after
 * the start need the running server, so a failed start either exits or throws before them.
 */
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Definition } from '../app/ship.ts';
import { web_address } from './addresses.ts';
import { DataTaken } from './data/take_data.ts';
import { keep_log } from './log.ts';
import { print_mail } from './messages/mails.ts';
import { print_push } from './messages/pushes.ts';
import { issues_of } from './runtime.ts';
import { startServer } from './server.ts';

keep_log();
const { PORT, HOST, FOR_TESTS, ADDRESS, ADDRESS_HEADER, APP } = process.env;
/**
 * PORT=0 stays 0 for the catalogue below as well, so that the system picks both ports; 8400 gives
 * the catalogue 8401.
 */
const port = Number(PORT ?? 8400);
const file = resolve(APP || 'example/served_app.ts');
/**
 * import() takes a URL, and an absolute Windows path would not pass for one.
 */
const { definition }: { definition: Definition } = await import(pathToFileURL(file).href);

const server = await startServer({
  port,
  catalogue_port: port && port + 1,
  host: HOST || undefined,
  for_tests: !!FOR_TESTS,
  address: ADDRESS,
  address_header: ADDRESS_HEADER,
  on_mail: print_mail,
  on_push: print_push,
  app: definition,
  store: APP ? file.replace(/\.\w+$/, '.sqlite') : resolve('example/things.sqlite'),
}).catch((error) => {
  if (error instanceof DataTaken) {
    console.error(error.message);
    process.exit(1);
  }
  // Only a taken port gets the friendly hint; other errors keep their stack trace.
  if (error.code !== 'EADDRINUSE') throw error;
  console.error(`Port ${error.port} is taken: PORT=${port + 10} npm start uses others.`);
  process.exit(1);
});

// Cut off in a call to a payment service, nobody would know whether that has done its part.
for (const signal of ['SIGINT', 'SIGTERM']) {
  // Since the handler runs once, a second signal of the same kind ends the process at once, even
  // while end() is still waiting.
  process.once(signal, () => server.end().finally(() => process.exit()));
}

const { _id, pages } = definition;
/**
 * The app's own site has to come first: without pages, slice(1) below leaves it out.
 */
const sites = [ADDRESS || web_address(server.url, _id), web_address(server.url, 'elements')];
console.log(`
  The ${APP ? `app "${_id}"` : 'example app'} is at ${ADDRESS ? `${ADDRESS}/phone` : server.url}
  All element types are at ${server.url}/elements
  A service of books, for apps to call, is at ${server.catalogue_url}/books
  As web pages: ${sites.slice(pages ? 0 : 1).join(' and ')}
  Its author changes it at ${web_address(server.url, 'editor')}/page?id=${_id}&tab=Design#${server.author()}
`);

const of_file = {
  published: 'The changed file is published.',
  waiting: 'The changed file waits in the editor, since authors have published edits there.',
};
/**
 * A failing editor becomes one more line of news, and the server runs on.
 */
const of_editor = await server.unpublished().then(
  ({ any, disputed }) => [
    any && 'The editor has what is not published yet: look at it there, and publish it.',
    disputed.length &&
      `What both the file and authors have changed is as the authors have it, until you change it in the editor: ${disputed.join(', ')}`,
  ],
  (error) => [`The editor fails: ${error}`],
);
for (const news of [server.changed_file && of_file[server.changed_file], ...of_editor]) {
  if (news) console.log(`  ${news}\n`);
}

if (ADDRESS && !ADDRESS_HEADER) {
  console.log(`  Behind a proxy all clients have one address: whoever guesses passwords keeps everybody out.
  ADDRESS_HEADER names the header in which the proxy tells whose request it is.
`);
}

if (APP) {
  // A check that throws is printed as an issue too, and doesn't stop the server.
  const issues = await issues_of(definition).catch((error) => [`It can't be checked: ${error}`]);
  if (issues.length) console.log(`${['  What is wrong with it:', ...issues].join('\n  ')}\n`);
}
