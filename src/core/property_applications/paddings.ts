import { PADDING_VERSION } from '@/constants/elements';
import { application } from './PropertyApplication';

const overridable = { default: 0, allow_overrides: true };

const FourSides = application('PaddingFields', {
  field_names: {
    padding_top: overridable,
    padding_right: overridable,
    padding_bottom: overridable,
    padding_left: overridable,
  },
  transition_properties: {
    padding_top: 'padding-top',
    padding_right: 'padding-right',
    padding_bottom: 'padding-bottom',
    padding_left: 'padding-left',
  },
});

interface PaddingOptions {
  selector?: string;
  /** Elements stored under an older version keep their legacy padding. */
  minimum_element_version?: number;
  allow_legacy?: boolean;
  no_vertical_if_legacy_center?: boolean;
  disable_vertical_padding?: boolean;
}

/** For types whose elements had one of the older paddings below, which those keep. */
export const after_padding: PaddingOptions = {
  minimum_element_version: PADDING_VERSION,
  allow_legacy: true,
};
export const after_text_padding: PaddingOptions = {
  ...after_padding,
  no_vertical_if_legacy_center: true,
};

/** One padding for each side. */
export class PaddingFields extends FourSides {
  readonly options: PaddingOptions;

  constructor(options: PaddingOptions = {}) {
    super(options.selector);
    this.options = options;
  }
}

// Of elements stored before paddings had four sides: one value for both opposite sides.

const legacy = {
  field_names: {
    padding_horizontal: { default: 0 },
    padding_vertical: { default: 0 },
  },
  transition_properties: {
    padding_horizontal: ['padding-left', 'padding-right'],
    padding_vertical: ['padding-top', 'padding-bottom'],
  },
};

export const PaddingText = application('PaddingText', {
  ...legacy,
  field_names: { ...legacy.field_names, vertical_centering: { default: false } },
});
export const Padding = application('Padding', legacy);
export const InputPadding = application('InputPadding', legacy);
