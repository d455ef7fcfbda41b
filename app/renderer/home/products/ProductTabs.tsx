/*
 * Offers the kinds of films as a row of buttons, with a menu for Claude after them. The buttons
 * open products through the same openProduct as the cards do, but report 'tab' as the place they
 * were pressed, so that the two are counted apart. The menu leads to the agent section of the
 * settings and leaves the prompt alone.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { AgentGlyph } from '../../composer/agents/AgentGlyph.tsx';
import { useFlag } from '../../frame/flags.ts';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { openProduct, useProducts } from './openProduct.ts';

/** Kinds of films, at the end of Home's top bar. */
export function ProductTabs() {
  const isOn = useFlag('desktop-new-home');
  // This flag adds the menu inside the row, so it shows nothing unless the flag for the new Home
  // is on as well.
  const hasClaude = useFlag('claude-mcp');
  // Read before the early return below, because React needs the same hooks in the same order at
  // each render.
  const products = useProducts();
  if (!isOn) return null;
  return (
    <nav aria-label="New Home" data-new-home-tabs className="flex">
      {products.map((product) => (
        <Button
          key={product.id}
          data-new-home-tab={product.id}
          title={product.line}
          className="px-2!"
          onClick={() => openProduct(product, 'tab')}
        >
          {product.label}
        </Button>
      ))}
      {hasClaude && (
        <DropdownMenu
          align="end"
          aria-label="Claude"
          trigger={
            <Button data-new-home-tab="Claude" icon={<Icon name="terminal" size={15} />} className="px-2!">
              Claude
            </Button>
          }
        >
          <MenuItem
            icon={<AgentGlyph id="claude" label="Claude" />}
            className="h-auto! gap-2.5! py-1.5!"
            onClick={() => void navigateTo({ kind: 'settings', section: 'agent' })}
          >
            <span>
              Claude MCP
              <span className="block text-ink-2">Make and edit Vantora videos from Claude</span>
            </span>
          </MenuItem>
        </DropdownMenu>
      )}
    </nav>
  );
}
