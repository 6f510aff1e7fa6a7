import type * as es from '../es/analyses.ts';

export const ai: typeof es.ai = {
  common: {
    back: 'Back',
    searchPlaceholder: 'Search by product, SKU or category',
    notFound: 'Nothing matches the search',
    noDataNote: 'The analyses read paid sales. Come back when the shop has sold more.',
    switchedOff: 'AI analyses do not work on the server of a phone',
  },
  preparing: {
    message: 'AI is preparing the data',
    subtext: 'This may take a few seconds',
  },
  demandForecasting: {
    title: 'AI Demand Forecasting',
    splashSubtext: 'Generating demand insights...',
    metrics: {
      productsAnalyzed: 'Products Analyzed',
      stockoutRisk: 'Stockout Risk',
      overstockRisk: 'Overstock Risk',
    },
    headers: {
      product: 'Product',
      current: 'Current',
      available: 'Avail.',
      forecastPeriods: '30 / 60 / 90 days',
      confidence: 'Confidence',
      risk: 'Risk',
      daysInventory: 'Days Inv.',
      reorderQty: 'Reorder Qty',
      reorderPoint: 'Reorder Point',
      avgMonthly: 'Avg Monthly',
    },
    forecastDays: {
      short30: '30d',
      short60: '60d',
      short90: '90d',
    },
    avgPerDay: 'Avg/day',
    confidence: { HIGH: 'HIGH', MEDIUM: 'MEDIUM', LOW: 'LOW' },
    risks: { STOCKOUT_RISK: 'STOCKOUT', OVERSTOCK_RISK: 'OVERSTOCK', OK: 'OK' },
    empty: 'The AI has forecast no product',
    errors: {
      loadFailed: 'Failed to load forecast',
      apiKeyMissing: 'OpenAI API key not configured',
      apiKeyMissingDesc: 'Please configure your OpenAI API key in Organization Settings to use AI features.',
      apiKeyRefused: 'OpenAI did not accept the API key',
      apiKeyRefusedDesc: 'Check it or create a new one, and save it in Organization Settings.',
      configureApiKey: 'Configure API Key',
      getApiKeyTitle: 'Get Your OpenAI API Key',
      getApiKeyDesc: 'Visit the OpenAI website to create an account and generate your API key.',
      configureSettingsTitle: 'Configure in Settings',
      configureSettingsDesc: 'Add your API key in Organization Settings to enable AI features.',
      footerInfo:
        'Once configured, you can access advanced AI-powered analytics for demand forecasting, price optimization, and more.',
    },
  },
  priceOptimization: {
    title: 'AI Price Optimization Recommendations',
    splashSubtext: 'Calculating optimal prices...',
    metrics: {
      recommendations: 'Recommendations',
      avgRevenueChange: 'Avg Revenue Change',
      underpriced: 'Underpriced Products',
    },
    headers: {
      product: 'Product',
      currentPrice: 'Current Price',
      recommended: 'Recommended',
      revenueChange: 'Revenue Change',
      elasticity: 'Elasticity',
      note: 'Note',
    },
    empty: 'The AI recommends no other price',
    errors: {
      loadFailed: 'Failed to load price optimization recommendations',
    },
  },
  productPerformance: {
    title: 'AI Product Performance Analysis',
    splashSubtext: 'Analyzing performance metrics...',
    metrics: {
      productsAnalyzed: 'Products Analyzed',
      totalRevenue: 'Total Revenue',
      totalProfit: 'Total Profit',
      starsDuds: 'Stars / Duds',
    },
    headers: {
      product: 'Product',
      revenue: 'Revenue',
      profit: 'Profit',
      margin: 'Margin',
      qty: 'Qty',
      orders: 'Orders',
      revenuePct: 'Rev %',
      velocity: 'Velocity',
    },
    ratings: { STAR: 'STAR', WINNER: 'WINNER', AVERAGE: 'AVERAGE', DUD: 'DUD' },
    empty: 'No product has been sold yet',
    errors: {
      loadFailed: 'Failed to load product performance analysis',
    },
  },
  slowMoving: {
    title: 'AI Slow-Moving Inventory Alert',
    splashSubtext: 'Detecting slow movers...',
    metrics: {
      alerts: 'Alerts',
      capitalLocked: 'Capital Locked',
      analysisPeriod: 'Analysis Period',
    },
    days: '{{count}} {{count|day|days}}',
    headers: {
      product: 'Product',
      available: 'Available',
      daysInventory: 'Days of Inv.',
      daysSinceSale: 'Days Since Sale',
      risk: 'Risk',
      action: 'Action',
    },
    risks: { SLOW: 'SLOW', DEAD: 'DEAD' },
    empty: 'No product stays on the shelf',
    errors: {
      loadFailed: 'Failed to load slow-moving inventory alerts',
    },
  },
  crossSell: {
    title: 'AI Cross-Sell & Bundle Opportunities',
    splashSubtext: 'Finding optimal bundle pairs...',
    searchPlaceholder: 'Search by suggestion label',
    metrics: {
      suggestions: 'Suggestions',
      bundles: 'Bundles',
      generatedAt: 'Generated At',
    },
    headers: {
      suggestionOrBundle: 'Suggestion / Bundle',
      products: 'Products',
      affinity: 'Affinity',
      aovLift: 'AOV Lift',
      notes: 'Notes',
    },
    labels: {
      bundle: 'BUNDLE',
      xsell: 'X-SELL',
    },
    empty: 'The AI has found nothing to offer together',
    errors: {
      loadFailed: 'Failed to load cross-sell analysis',
    },
  },
  stockOutImpact: {
    title: 'AI Stock-Out Impact Analysis',
    splashSubtext: 'Optimizing impact insights...',
    metrics: {
      productsAffected: 'Products Affected',
      totalLostRevenue: 'Total Lost Revenue',
      criticalProducts: 'Critical Products',
      highUrgency: 'High Urgency',
    },
    headers: {
      product: 'Product',
      lostRevenue: 'Lost Revenue',
      frequency: 'Frequency',
      days: 'Days',
      impact: 'Impact',
      recoveryPotential: 'Recovery Potential',
      recoveryActions: 'Recovery Actions',
    },
    impacts: { HIGH: 'HIGH', MEDIUM: 'MEDIUM', LOW: 'LOW' },
    empty: 'No product is sold out',
    errors: {
      loadFailed: 'Failed to load stock-out impact analysis',
    },
  },
  chat: {
    title: 'AI Product Forecasting',
    expectedBenefits: 'Expected Benefits:',
    cards: {
      demandForecasting: {
        title: 'AI Demand Forecasting',
        benefits:
          '15-30% reduction in stockouts, 20-40% reduction in excess inventory, direct sales increase',
      },
      stockOutImpact: {
        title: 'AI Stock-Out Impact Analysis',
        benefits: 'Recover 10-25% lost sales, improve customer satisfaction, prioritize restocking',
      },
      priceOptimization: {
        title: 'AI Price Optimization Recommendations',
        benefits: '5-15% margin improvement, increased revenue without volume loss',
      },
      productPerformance: {
        title: 'AI Product Performance Analysis',
        benefits: 'Better product mix, 20-30% improvement in resource allocation',
      },
      slowMoving: {
        title: 'AI Slow-Moving Inventory Alert',
        benefits: 'Free 15-25% of working capital, reduce storage costs, prevent write-offs',
      },
      crossSell: {
        title: 'AI Cross-Sell & Bundle Opportunities',
        benefits: '10-20% increase in average order value, improved customer experience',
      },
    },
  },
};
