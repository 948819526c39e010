/** Given to a build when no earlier build of a live version names its engine. */
export const MOBILE_ENGINE_NUMBER = 17;
