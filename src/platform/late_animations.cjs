/*
 * Who makes animated values for each screen and list gets them from `late_animations` and `late_scroll_value`,
 * where they cost next to nothing until somebody reads them.
 */

const asks =
  /(?:react-native-screens\/.*\/Screen|native-stack\/.*\/NativeStackView\.native|bottom-tabs\/.*\/(?:BottomTabView|useAnimatedHashMap)|elements\/.*\/Background|flash-list\/.*\/(?:useSecondaryProps|CompatView|CompatScroller))\.(?:js|tsx)$/;
/**
 * These files get `late_scroll_value`, even where `asks` matches them as well.
 */
const scrolls = /(?:flash-list\/.*\/RecyclerView|\/ScrollView\/ScrollView)\.js$/;
const animations = ['Animated', 'AnimatedImplementation', 'useAnimatedValue'];

/**
 * The outer function reads the platform from the caller; the inner one changes a file's imports in
 * place, and leaves the file alone unless it is built for a phone and its path matches.
 */
const ask_for_late_animations = ({ types: t, caller }) => {
  const is_phone = caller((by) => ['android', 'ios'].includes(by?.platform));
  return (program, filename) => {
    const source = scrolls.test(filename) ? 'late_scroll_value' : 'late_animations';
    if (!is_phone || !(scrolls.test(filename) || asks.test(filename))) return;
    for (const { node } of program.get('body')) {
      if (!t.isImportDeclaration(node)) continue;
      const is_animation = ({ local }) => animations.includes(local.name);
      // The local name decides, so `Animated as Other` stays where it is.
      const taken = node.specifiers.filter(is_animation);
      if (!taken.length) continue;
      // An import of `Animated` and `View` is split: `View` keeps its source, and `Animated` moves
      // to a new import at the top.
      node.specifiers = node.specifiers.filter((one) => !is_animation(one));
      const asked = t.importDeclaration(taken, t.stringLiteral(source));
      program.node.body.unshift(Object.assign(asked, { loc: node.loc }));
    }
    // An import that has lost all its names would still load its module.
    program.node.body = program.node.body.filter(
      (node) => !t.isImportDeclaration(node) || node.specifiers.length,
    );
  };
};

module.exports = { ask_for_late_animations };
