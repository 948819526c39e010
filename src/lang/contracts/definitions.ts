import type { ActionDefinition } from './action';
import type { DatasourcePlugin } from './datasource';
import type { ElementDefinition } from './element_definition';
import type { EventDefinition } from './event';
import type { KtypeBuilder, KtypePlugin, KtypeProvider } from './ktype';
import type { AuthorValue } from './values';

/** What the plugin loader gives for a name, by the word before its ":". */
export interface Definitions {
  Element: ElementDefinition;
  Event: EventDefinition;
  Action: ActionDefinition;
  Ktype: KtypePlugin | KtypeBuilder | KtypeProvider;
  Datasource: DatasourcePlugin;
  /** A module that only some apps need. */
  Module: AuthorValue;
}

/** "Datasource:Search" names a `DatasourcePlugin`. */
export type DefinitionOf<Name extends string> = Name extends `${infer Word}:${string}`
  ? Word extends keyof Definitions
    ? Definitions[Word]
    : never
  : never;
