const { withAppBuildGradle } = require('expo/config-plugins');

/**
 * Gradle takes the bundle of the build before unless a script has changed, and knows nothing of `EXPO_PUBLIC_SERVER`,
 * `APP` and JSON files. So a release is bundled anew each time.
 */
module.exports = (config) =>
  withAppBuildGradle(config, (gradle) => {
    gradle.modResults.contents += `
tasks.configureEach {
    if (name.startsWith("createBundle")) outputs.upToDateWhen { false }
}
`;
    return gradle;
  });
