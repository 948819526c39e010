/*
 * Gathers the data source plugins into one table that is looked up by type name. A stored
 * expression names its source by such a key, for example GetElement or ElementAncestor, and the
 * plugin found under it does the work. Each entry is a function handed to on_demand, not the
 * plugin itself, so building the table doesn't touch the imported plugins. A new source needs both
 * its import and an entry here.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { on_demand } from '@/u/shared/on_demand';
import { AllOptionValue } from './AllOptionValue';
import { APIEventParameter } from './APIEventParameter';
import { AppSetting } from './AppSetting';
import { AppText } from './AppText';
import { ArbitraryText } from './ArbitraryText';
import { Breakpoint } from './Breakpoint';
import { CurrentCellsIndex } from './CurrentCellsIndex';
import { CurrentDataItem } from './CurrentDataItem';
import { CurrentPageItem } from './CurrentPageItem';
import { CurrentUser } from './CurrentUser';
import { CurrentWorkflowItem } from './CurrentWorkflowItem';
import { DateTime } from './DateTime';
import { DefaultBreakpoint } from './DefaultBreakpoint';
import { Dehydrated } from './Dehydrated';
import { ElementAncestor } from './ElementAncestor';
import { ElementParent } from './ElementParent';
import { Formulas } from './FormulasSource';
import { GetDataFromAPI } from './GetDataFromAPI';
import { GetElement } from './GetElement';
import { GetMouseData } from './GetMouseData';
import { GetParamFromUrl } from './GetParamFromUrl';
import { InjectedValue } from './InjectedValue';
import { OldDataItem } from './OldDataItem';
import { OneOptionValue } from './OneOptionValue';
import { OptionValue } from './OptionValue';
import { PageData } from './PageData';
import { PreviousStep } from './PreviousStep';
import { PrimitiveLiteral } from './PrimitiveLiteral';
import { Search } from './Search';
import { ThisElement } from './ThisElement';

/** Where expressions get their first value, by type name. */
export default on_demand<DatasourcePlugin>({
  // The arrow reads the imported binding when it is called. Written as a plain value, it would be
  // read while this module loads, which fails if an import cycle has left the plugin's module
  // unfinished.
  GetParamFromUrl: () => GetParamFromUrl,
  CurrentUser: () => CurrentUser,
  PageData: () => PageData,
  ThisElement: () => ThisElement,
  CurrentPageItem: () => CurrentPageItem,
  CurrentWorkflowItem: () => CurrentWorkflowItem,
  CurrentDataItem: () => CurrentDataItem,
  OldDataItem: () => OldDataItem,
  APIEventParameter: () => APIEventParameter,
  Search: () => Search,
  OptionValue: () => OptionValue,
  ArbitraryText: () => ArbitraryText,
  DateTime: () => DateTime,
  OneOptionValue: () => OneOptionValue,
  AllOptionValue: () => AllOptionValue,
  PrimitiveLiteral: () => PrimitiveLiteral,
  // The key has to match the type name held in stored expressions, so renaming a plugin's constant
  // is harmless while renaming its key would leave those expressions without their source.
  GetDataFromAPI: () => GetDataFromAPI,
  GetMouseData: () => GetMouseData,
  ElementParent: () => ElementParent,
  CurrentCellsIndex: () => CurrentCellsIndex,
  PreviousStep: () => PreviousStep,
  GetElement: () => GetElement,
  ElementAncestor: () => ElementAncestor,
  Dehydrated: () => Dehydrated,
  InjectedValue: () => InjectedValue,
  // The one entry whose module is named differently from its key: the plugin comes from
  // FormulasSource.
  Formulas: () => Formulas,
  AppSetting: () => AppSetting,
  AppText: () => AppText,
  Breakpoint: () => Breakpoint,
  DefaultBreakpoint: () => DefaultBreakpoint,
});
