import { view } from './view.ts';

const size = {
  single_width: true,
  single_height: true,
  min_width_css: '48px',
  min_height_css: '48px',
};

export const Icon = view('Icon', {
  icon_outlined: { type: 'Icon', properties: { icon: 'phosphor star', ...size } },
  icon_filled: {
    type: 'Icon',
    properties: { icon: 'phosphor fill star', icon_color: '#E5432E', ...size },
  },
  icon_spinning: { type: 'Icon', properties: { icon: 'phosphor star', spin_icon: true, ...size } },
});
