/*
 * Shows an outlined, a filled and a spinning icon in a view and a page.
 */
import type { Elements } from '../app/stored_forms.ts';
import { page, view } from './view.ts';

const size = {
  single_width: true,
  single_height: true,
  min_width_css: '48px',
  min_height_css: '48px',
};

/**
 * Filling is part of the icon's name, 'phosphor fill star', while spinning is a property. size
 * comes last, so its four keys win here.
 */
const elements: Elements = {
  icon_outlined: { type: 'Icon', properties: { icon: 'phosphor star', ...size } },
  icon_filled: {
    type: 'Icon',
    properties: { icon: 'phosphor fill star', icon_color: '#E5432E', ...size },
  },
  icon_spinning: { type: 'Icon', properties: { icon: 'phosphor star', spin_icon: true, ...size } },
};

export const Icon = view('Icon', elements);
export const Icon_page = page('Icon', elements);
