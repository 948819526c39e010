/*
 * The date library comes with the history of all time zones, 700,000 letters, and takes it all apart before it tells
 * the first date. On a phone each zone is a text that comes to be when somebody asks for that zone.
 */
const { readFileSync } = require('node:fs');
const { dirname } = require('node:path');

/** As the library looks for names. */
const normalize = (name) => name.toLowerCase().replaceAll('/', '_');

const ask_for_late_zones = ({ template, types: t, caller }) => {
  const is_phone = caller((by) => ['android', 'ios'].includes(by?.platform));
  const load = template.statement(`module.exports = require('late_zones').read_late(
    require('./moment-timezone'), FIND, () => require('./data/packed/latest.json'))`);
  const find_first = template.statement('if (tz.find) tz.find(normalizeName(name));');
  const choose = template.expression('function (name) { switch (name) { } }');

  function write_find(directory) {
    const { zones, links } = JSON.parse(readFileSync(`${directory}/data/packed/latest.json`));
    // "Europe/Berlin|LMT CET ..." and "Europe/Berlin|Europe/Oslo".
    const named = [
      zones.map((zone) => [zone.split('|')[0], zone]),
      links.map((link) => [link.split('|')[1], link]),
    ];
    const find = choose();
    find.body.body[0].cases = named
      .flat()
      .map(([name, text]) =>
        t.switchCase(t.stringLiteral(normalize(name)), [t.returnStatement(t.stringLiteral(text))]),
      );
    return find;
  }

  return (program, filename) => {
    if (!is_phone) return;
    if (filename.endsWith('/moment-timezone/index.js')) {
      program.node.body = [load({ FIND: write_find(dirname(filename)) })];
    } else if (filename.endsWith('/moment-timezone/moment-timezone.js')) {
      program.traverse({
        FunctionDeclaration({ node }) {
          if (node.id.name === 'getZone') node.body.body.unshift(find_first());
        },
      });
    }
  };
};

module.exports = { ask_for_late_zones };
