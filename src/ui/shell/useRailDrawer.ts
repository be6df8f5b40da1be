import { readonly, ref } from 'vue';

/** The width below which the rail is a drawer; the narrow-screen rules use the same. */
export const isMobileWidth = () => window.matchMedia('(max-width: 720px)').matches;

const collapsed = ref(false);

const set = (value: boolean) => () => {
  collapsed.value = value;
};

const drawer = {
  collapsed: readonly(collapsed),
  open: set(false),
  close: set(true),
  toggle() {
    collapsed.value = !collapsed.value;
  },
  /** On a phone the drawer gets out of the way of what was chosen in it. */
  closeOnMobile() {
    if (isMobileWidth()) drawer.close();
  },
};

export const useRailDrawer = () => drawer;
