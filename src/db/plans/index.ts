import { All } from './All';
import { CallAggregate } from './CallAggregate';
import { CallGroupBy } from './CallGroupBy';
import { CallSearch } from './CallSearch';
import { Cap } from './Cap';
import { Cast } from './Cast';
import { Columns } from './Columns';
import { Compare } from './Compare';
import { Concat } from './Concat';
import { Contains } from './Contains';
import { Difference } from './Difference';
import { ExtraFields } from './ExtraFields';
import { Filter } from './Filter';
import { Flatten } from './Flatten';
import { GroupBy } from './GroupBy';
import { Intersect } from './Intersect';
import { Length } from './Length';
import { NodeList } from './NodeList';
import { Numeric } from './Numeric';
import { Offset } from './Offset';
import { Position } from './Position';
import type { PlanKind } from './plan_kind';
import { Reduce } from './Reduce';
import { Sort } from './Sort';
import { Static } from './Static';
import { Transform } from './Transform';
import { Unique } from './Unique';

/** What the nodes of queries and plans do, by their `t`. */
export const plans: ReadonlyMap<string, PlanKind> = new Map(
  Object.entries({
    CallSearch,
    All,
    Static,
    Transform,
    Cast,
    Numeric,
    Contains,
    Position,
    Compare,
    NodeList,
    Length,
    Cap,
    Offset,
    Flatten,
    Concat,
    Intersect,
    Unique,
    Reduce,
    Filter,
    Sort,
    GroupBy,
    Columns,
    ExtraFields,
    CallAggregate,
    CallGroupBy,
    Difference,
  }),
);
